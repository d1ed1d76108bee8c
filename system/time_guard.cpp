#include "system/time_guard.h"

#include "system/work_limit.h"

#include <ctime>
#include <mutex>
#include <pthread.h>
#include <system_error>
#include <thread>

namespace os {
namespace {

using std::chrono::nanoseconds;

constexpr std::chrono::milliseconds betweenLooks{200};
constexpr nanoseconds never = nanoseconds::max() / 2;

struct GuardedThread {
    std::mutex mutex;
    clockid_t clock{};
    const TimeGuard* innermost = nullptr;
    nanoseconds end = never; // by that clock

    nanoseconds now() const
    {
        timespec time{};
        ::clock_gettime(clock, &time);
        return std::chrono::seconds{time.tv_sec} + nanoseconds{time.tv_nsec};
    }
};
GuardedThread& guarded = *new GuardedThread; // the watch goes on while the process ends

[[noreturn]] void keepWatch()
{
    for (;;) {
        std::this_thread::sleep_for(betweenLooks);
        std::unique_lock lock{guarded.mutex};
        if (guarded.now() < guarded.end)
            continue;
        guarded.end = never;
        lock.unlock();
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

TimeGuard::TimeGuard(std::chrono::seconds time, LargeFiles large)
    : outer_{guarded.innermost}
    , time_{time}
    , large_{large}
{
    beginWatch();
    const std::lock_guard lock{guarded.mutex};
    if (!outer_)
        ::pthread_getcpuclockid(::pthread_self(), &guarded.clock);
    leftOfOuter_ = guarded.end - guarded.now();
    guarded.end = guarded.now() + timeForEach();
    guarded.innermost = this;
}

TimeGuard::~TimeGuard()
{
    const std::lock_guard lock{guarded.mutex};
    guarded.innermost = outer_;
    guarded.end = outer_ ? guarded.now() + leftOfOuter_ : never;
}

nanoseconds TimeGuard::timeForEach() const
{
    return large_ == LargeFiles::takeLonger ? timeWithFiles(time_) : time_;
}

void TimeGuard::beginNextFile()
{
    const std::lock_guard lock{guarded.mutex};
    if (guarded.innermost)
        guarded.end = guarded.now() + guarded.innermost->timeForEach();
}

}
