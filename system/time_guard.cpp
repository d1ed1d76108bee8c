/*
 * Limits the processor time of the thread that holds the outermost TimeGuard, together with that
 * of child processes it has waited for. Each guard puts its own end into the shared state and
 * gives the outer one's remaining time back when it goes. WorkLimit asks through runsOut(), while
 * a watching thread looks every 200 ms and calls `whenUp` five seconds after the end.
 */
#include "system/time_guard.h"

#include "system/work_limit.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <pthread.h>
#include <sys/resource.h>
#include <system_error>
#include <thread>
#include <utility>

namespace os {
namespace {

using std::chrono::nanoseconds;

constexpr std::chrono::milliseconds betweenLooks{200};
constexpr std::chrono::seconds timeToCleanUp{5};
// Half of the maximum, so that adding the time to clean up can't overflow.
constexpr nanoseconds never = nanoseconds::max() / 2;

// Without a mutex: another process may begin while somebody holds it.
struct GuardedThread {
    const TimeGuard* innermost = nullptr;
    std::atomic<clockid_t> clock{};
    std::atomic<std::chrono::seconds> time{TimeGuard::aMinute};
    std::atomic<nanoseconds> end{never};
    std::atomic<bool> hasRunOut = false;
} guarded;

nanoseconds now()
{
    timespec own{}; // stays so in another process, which has a limit of its own
    ::clock_gettime(guarded.clock, &own);
    rusage others{};
    ::getrusage(RUSAGE_CHILDREN, &others);
    const auto toTime = [](const timeval& used) {
        return std::chrono::seconds{used.tv_sec} + std::chrono::microseconds{used.tv_usec};
    };
    return std::chrono::seconds{own.tv_sec} + nanoseconds{own.tv_nsec} + toTime(others.ru_utime)
        + toTime(others.ru_stime);
}

void setEnd(nanoseconds at)
{
    guarded.end = at;
    guarded.hasRunOut = false;
}

[[noreturn]] void keepWatch()
{
    for (;;) {
        std::this_thread::sleep_for(betweenLooks);
        if (now() < guarded.end.load() + timeToCleanUp)
            continue;
        // Cleared first, so that `whenUp` is called once for this end if it returns.
        guarded.end = never;
        TimeGuard::whenUp();
    }
}

void beginWatch()
{
    static bool hasBegun = false;
    if (hasBegun || !TimeGuard::whenUp)
        return;
    try {
        std::thread{keepWatch}.detach();
        hasBegun = true;
    } catch (const std::system_error&) {
        // The next one tries again.
    }
}

}

TimeGuard::TimeGuard(std::chrono::seconds time)
    : outer_{std::exchange(guarded.innermost, this)}
    , timeOfOuter_{guarded.time.exchange(time)}
{
    if (!outer_) {
        clockid_t clock{};
        ::pthread_getcpuclockid(::pthread_self(), &clock);
        guarded.clock = clock;
    }
    // Taken before the end is overwritten. If the outer guard has 40 s left and this one uses 30,
    // the outer one still has 40 afterwards.
    leftOfOuter_ = guarded.end.load() - now();
    setEnd(now() + timeWithFiles(time));
    beginWatch();
}

TimeGuard::~TimeGuard()
{
    guarded.innermost = outer_;
    guarded.time = timeOfOuter_;
    setEnd(outer_ ? now() + leftOfOuter_ : never);
}

std::chrono::milliseconds TimeGuard::timeForPart()
{
    const nanoseconds end = guarded.end;
    // Without a guard this comes to nine tenths of 55 s, or 49,500 ms.
    const nanoseconds left = end == never ? aMinute : std::max(end - now(), nanoseconds{0});
    return std::chrono::duration_cast<std::chrono::milliseconds>(left * 9 / 10);
}

bool TimeGuard::runsOut()
{
    const nanoseconds end = guarded.end;
    // The exchange comes last, so the flag is set only when time is up, and a single caller gets
    // true.
    return end != never && now() >= end && !guarded.hasRunOut.exchange(true);
}

void TimeGuard::beginNextFile()
{
    if (guarded.end.load() != never)
        setEnd(now() + timeWithFiles(guarded.time));
}

}
