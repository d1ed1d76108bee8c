#include "pellumo/support/apart.h"

#include "pellumo/core/errors.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <new>
#include <sys/prctl.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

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

class Worker {
public:
    Worker(std::chrono::milliseconds time, const std::function<std::string()>& work)
    {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0)
            raiseError(errGeneral);
        id_ = ::fork();
        if (id_ == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            grantTime(time);
            workInto(ends[1], work);
        }
        ::close(ends[1]);
        pipe_ = ends[0];
    }
    ~Worker()
    {
        ::close(pipe_);
        wait();
    }
    Worker(const Worker&) = delete;

    std::string receive() const
    {
        std::string received;
        char part[1 << 16];
        for (ssize_t count = 0; (count = ::read(pipe_, part, sizeof part)) != 0;)
            if (count > 0)
                received.append(part, static_cast<std::size_t>(count));
            else if (errno != EINTR)
                break;
        return received;
    }

    int wait()
    {
        while (id_ > 0 && ::waitpid(id_, &status_, 0) < 0 && errno == EINTR) { }
        id_ = -1;
        return status_;
    }

private:
    int pipe_ = -1;
    pid_t id_ = -1;
    int status_ = 1 << 8; // of one that could not be started
};

}

std::optional<std::string> runApart(
    std::chrono::milliseconds time, const std::function<std::string()>& work)
{
    Worker worker{time, work};
    std::string done = worker.receive();
    const int status = worker.wait();
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF)
        return std::nullopt;
    std::int32_t code = errGeneral;
    if (status == 0 && done.size() >= sizeof code)
        done.copy(reinterpret_cast<char*>(&code), sizeof code);
    if (code)
        raiseError(code);
    return done.erase(0, sizeof code);
}

void grantTime(std::chrono::milliseconds time)
{
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(time);
    const std::chrono::microseconds rest = time - seconds;
    const itimerval left{.it_interval = {}, .it_value = {seconds.count(), rest.count()}};
    std::signal(SIGPROF, SIG_DFL); // which ends the process
    ::setitimer(ITIMER_PROF, &left, nullptr);
}

}
