#include "system/evaluation_time.h"

#include <cstdint>
#include <ctime>

namespace os {
namespace {

struct Usage {
    int depth = 0;
    std::int64_t before = 0; // in nanoseconds, as all of these
    std::int64_t start = 0;
    std::int64_t lastLook = 0;
    bool isUp = false;
};
thread_local Usage usage;

std::int64_t read(clockid_t clock)
{
    timespec time{};
    ::clock_gettime(clock, &time);
    return time.tv_sec * std::int64_t{1'000'000'000} + time.tv_nsec;
}

}

EvaluationTime::EvaluationTime()
{
    if (usage.depth++ == 0)
        usage.start = read(CLOCK_THREAD_CPUTIME_ID);
}

EvaluationTime::~EvaluationTime()
{
    if (--usage.depth == 0)
        usage.before += read(CLOCK_THREAD_CPUTIME_ID) - usage.start;
}

bool EvaluationTime::isUp()
{
    // The processor's clock is a call into the system; this one ticks every few milliseconds.
    const std::int64_t now = read(CLOCK_MONOTONIC_COARSE);
    if (!usage.isUp && now != usage.lastLook) {
        usage.lastLook = now;
        const std::int64_t current
            = usage.depth > 0 ? read(CLOCK_THREAD_CPUTIME_ID) - usage.start : 0;
        usage.isUp = std::chrono::nanoseconds{usage.before + current} > limit;
    }
    return usage.isUp;
}

void EvaluationTime::countAnew()
{
    usage.before = 0;
    usage.isUp = false;
    if (usage.depth > 0)
        usage.start = read(CLOCK_THREAD_CPUTIME_ID);
}

}
