#include "pellumo/support/apart.h"

#include "pellumo/core/errors.h"
#include "system/work_limit.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <ctime>
#include <fcntl.h>
#include <new>
#include <poll.h>
#include <string_view>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace pellumo::support {
namespace {

bool sendAll(int pipe, const char* bytes, std::size_t count)
{
    while (count > 0) {
        const ssize_t sent = ::write(pipe, bytes, count);
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent <= 0)
            return false;
        bytes += sent;
        count -= static_cast<std::size_t>(sent);
    }
    return true;
}

// The code of its error comes first.
[[noreturn]] void workInto(int pipe, const std::function<std::string()>& work) noexcept
{
    std::string done;
    std::int32_t code = errGeneral;
    try {
        code = catchError([&] { done = work(); });
    } catch (const std::bad_alloc&) {
        code = errOutOfMemory;
    }
    const bool isSent = sendAll(pipe, reinterpret_cast<const char*>(&code), sizeof code)
        && (code || sendAll(pipe, done.data(), done.size()));
    ::_exit(isSent ? 0 : 1); // nothing of this process is cleaned up twice
}

// Starting a process makes all memory one that both share until either writes to it, and then each
// page is asked for by itself: the next things that are done here would take several times as long.
// What was there before this file was loaded is little.
char* const heap = static_cast<char*>(::sbrk(0));

void takeBackHeap()
{
    if (const auto size = static_cast<char*>(::sbrk(0)) - heap; size > 0)
        ::madvise(heap, static_cast<std::size_t>(size), MADV_POPULATE_WRITE); // or it goes slowly
}

class Worker {
public:
    // `work` gets the pipe by which it answers, and ends the process.
    Worker(std::chrono::milliseconds time, const std::function<void(int pipe)>& work)
    {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0)
            raiseError(errGeneral);
        id_ = ::fork();
        if (id_ == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            grantTime(time);
            work(ends[1]);
            ::_exit(1);
        }
        ::close(ends[1]);
        pipe_ = ends[0];
        largestSize_ = os::processSize(id_) + os::allowedGrowth();
    }
    ~Worker()
    {
        end(); // it may wait for somebody to read what it sends
        ::close(pipe_);
    }
    Worker(const Worker&) = delete;

    // It starts as a copy of this thread alone, so a lock that another one held just then is never
    // given back, and it is stuck: the C library sees to its own, others don't.
    enum class End { itsOwn, stuck, tooLarge };
    End receive(const std::function<void(std::string_view)>& take)
    {
        char part[1 << 16];
        timespec worked{};
        for (int idle = 0; idle < mostIdleLooks;) {
            pollfd ready{.fd = pipe_, .events = POLLIN, .revents = 0};
            if (::poll(&ready, 1, lookInterval) == 0) {
                if (os::processSize(id_) > largestSize_)
                    return End::tooLarge;
                const timespec before = std::exchange(worked, processorTime());
                const bool isIdle
                    = worked.tv_sec == before.tv_sec && worked.tv_nsec == before.tv_nsec;
                idle = isIdle ? idle + 1 : 0;
                continue;
            }
            const ssize_t count = ::read(pipe_, part, sizeof part);
            if (count == 0 || (count < 0 && errno != EINTR))
                return End::itsOwn;
            if (count > 0)
                take({part, static_cast<std::size_t>(count)});
        }
        end();
        return End::stuck;
    }

    int wait()
    {
        while (id_ > 0 && ::waitpid(id_, &status_, 0) < 0 && errno == EINTR) { }
        id_ = -1;
        return status_;
    }

private:
    void end()
    {
        if (id_ > 0)
            ::kill(id_, SIGKILL);
        wait();
    }

    static constexpr int lookInterval = 50; // milliseconds, in which a picture can take 100 MB
    static constexpr int mostIdleLooks = 100;

    timespec processorTime() const
    {
        clockid_t clock{};
        timespec time{};
        if (::clock_getcpuclockid(id_, &clock) == 0)
            ::clock_gettime(clock, &time);
        return time;
    }

    int pipe_ = -1;
    pid_t id_ = -1;
    std::int64_t largestSize_ = 0; // libraries take memory past the limit of this process
    int status_ = 1 << 8; // of one that could not be started
};

}

std::optional<std::string> runApart(
    std::chrono::milliseconds time, const std::function<std::string()>& work)
{
    std::string done;
    bool isStuck = true;
    int status = 0;
    for (int tries = 0; isStuck && tries < 5; ++tries) {
        done.clear();
        Worker worker{time, [&](int pipe) { workInto(pipe, work); }};
        const Worker::End end = worker.receive([&](std::string_view bytes) { done += bytes; });
        if (end == Worker::End::tooLarge)
            raiseError(errOutOfMemory);
        isStuck = end == Worker::End::stuck;
        status = worker.wait();
    }
    takeBackHeap();
    if (isStuck)
        return std::nullopt;
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF)
        return std::nullopt;
    std::int32_t code = errGeneral;
    if (status == 0 && done.size() >= sizeof code)
        done.copy(reinterpret_cast<char*>(&code), sizeof code);
    if (code)
        raiseError(code);
    return std::move(done.erase(0, sizeof code));
}

bool runApartByParts(std::chrono::milliseconds time,
    const std::function<void(const PartRoutine& send)>& work, const PartRoutine& take)
{
    const auto workByParts = [&](int pipe) {
        const PartRoutine send = [=](const std::string& part) {
            const std::size_t size = part.size();
            if (!sendAll(pipe, reinterpret_cast<const char*>(&size), sizeof size)
                || !sendAll(pipe, part.data(), size))
                ::_exit(1);
            const std::chrono::milliseconds used{std::clock() / (CLOCKS_PER_SEC / 1000)};
            grantTime((time - used) / 3);
        };
        try {
            work(send);
        } catch (...) { // what is missing tells enough
        }
    };
    std::string received;
    const auto takeWholeParts = [&](std::string_view bytes) {
        received += bytes;
        for (std::size_t size = 0; received.size() >= sizeof size;
             received.erase(0, sizeof size + size)) {
            received.copy(reinterpret_cast<char*>(&size), sizeof size);
            if (size > received.size() - sizeof size)
                return;
            take(received.substr(sizeof size, size));
        }
    };
    Worker::End end{};
    {
        Worker worker{time / 3, workByParts};
        end = worker.receive(takeWholeParts);
    }
    takeBackHeap();
    return end != Worker::End::stuck;
}

void grantTime(std::chrono::milliseconds time)
{
    time = std::max(time, std::chrono::milliseconds{1}); // none would be without end
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(time);
    const std::chrono::microseconds rest = time - seconds;
    const itimerval left{.it_interval = {}, .it_value = {seconds.count(), rest.count()}};
    std::signal(SIGPROF, SIG_DFL); // which ends the process
    ::setitimer(ITIMER_PROF, &left, nullptr);
}

}
