/*
 * Collects named moments of the run in one list, in the order of the calls.
 */
#include "pellumo/support/event_marks.h"

namespace pellumo {
namespace {

std::vector<EventMark>& marks()
{
    static std::vector<EventMark> all;
    return all;
}

}

void markEvent(const char* name)
{
    using Clock = std::chrono::steady_clock;
    // Set before the first mark reads the clock, so no time is negative.
    static const Clock::time_point start = Clock::now();
    marks().push_back(
        {name, std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - start)});
}

const std::vector<EventMark>& eventMarks()
{
    return marks();
}

}
