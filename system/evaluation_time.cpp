/*
 * Adds up, for each thread by itself, the time that passes while at least one EvaluationTime lives
 * there. The outermost object starts the count and adds its span to `before` when it goes; nested
 * ones only change the depth. isUp compares the sum with the limit, and all threads share that
 * limit and the routine that calls the work off.
 */
#include "system/evaluation_time.h"

#include <cstdint>
#include <ctime>
#include <optional>

namespace os {
namespace {

// All in nanoseconds.
struct Usage {
    int depth = 0;
    std::int64_t before = 0;
    std::int64_t start = 0; // by the clock on the wall
    std::optional<std::int64_t> processorStart;
    std::int64_t lastLook = 0;
    bool isUp = false;
    bool isCalledOff = false;
};
thread_local Usage usage;
bool (*isCalledOff)() = nullptr;

std::int64_t read(clockid_t clock)
{
    timespec time{};
    ::clock_gettime(clock, &time);
    return time.tv_sec * std::int64_t{1'000'000'000} + time.tv_nsec;
}

void start()
{
    usage.start = read(CLOCK_MONOTONIC);
    usage.processorStart.reset();
}

// The processor's clock is a call into the system, which would take longer than most paths do. So
// it counts from the fourth millisecond on.
std::int64_t timeSinceStart()
{
    constexpr std::int64_t shortTime = 4'000'000;
    if (!usage.processorStart) {
        const std::int64_t passed = read(CLOCK_MONOTONIC) - usage.start;
        if (passed < shortTime)
            return passed;
        // Set back by what has passed already, so the count goes on without a jump: with 4.2 ms
        // passed and 90 ms on the thread's clock, it starts at 85.8.
        usage.processorStart = read(CLOCK_THREAD_CPUTIME_ID) - passed;
    }
    return read(CLOCK_THREAD_CPUTIME_ID) - *usage.processorStart;
}

std::chrono::nanoseconds timeSpent()
{
    return std::chrono::nanoseconds{usage.before + (usage.depth > 0 ? timeSinceStart() : 0)};
}

}

EvaluationTime::EvaluationTime()
{
    if (usage.depth++ == 0)
        start();
}

EvaluationTime::~EvaluationTime()
{
    // The depth is 0 by now, so timeSpent would leave out the span that ends here.
    if (--usage.depth == 0)
        usage.before += timeSinceStart();
}

bool EvaluationTime::isUp()
{
    const std::int64_t now = read(CLOCK_MONOTONIC_COARSE); // it ticks every few milliseconds
    if (now != usage.lastLook) {
        usage.lastLook = now;
        // Stays set until countAnew, while the routine's answer is taken afresh at each look.
        usage.isUp |= timeSpent() > limit;
        usage.isCalledOff = isCalledOff && isCalledOff();
    }
    return usage.isUp || usage.isCalledOff;
}

void EvaluationTime::endWhen(bool (*routine)())
{
    isCalledOff = routine;
}

std::chrono::milliseconds EvaluationTime::left()
{
    // Below zero once more than the limit is spent.
    return limit - std::chrono::duration_cast<std::chrono::milliseconds>(timeSpent());
}

void EvaluationTime::spend(std::chrono::milliseconds time)
{
    usage.before += std::chrono::nanoseconds{time}.count();
}

void EvaluationTime::countAnew()
{
    usage.before = 0;
    usage.isUp = false;
    // Otherwise the time before this call would come back when the outermost object ends.
    if (usage.depth > 0)
        start();
}

}
