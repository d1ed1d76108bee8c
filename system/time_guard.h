#pragma once

#include <chrono>

namespace os {

// What one thing that the person does may take of the processor, with all that other processes do
// for it: a minute, and more where he has given it large files. Each file that is read meanwhile
// has that for itself.
//
// All present WorkLimits are passed with it. What goes on nevertheless, or takes no memory, ends a
// little later: a thread calls `whenUp`, which has to end the process or start it anew.
//
// They nest. What is done in an inner one doesn't count in those around it.
class TimeGuard {
public:
    static constexpr std::chrono::seconds aMinute{55}; // with what it takes to end
    explicit TimeGuard(std::chrono::seconds time = aMinute);
    ~TimeGuard();
    TimeGuard(const TimeGuard&) = delete;

    // What a part of the work may take at most that others can do without, or that another process
    // does: of the time that is left, but for what it takes to tell of that.
    static std::chrono::milliseconds timeForPart();
    static void beginNextFile(); // from any thread

    static inline void (*whenUp)() = nullptr; // without one, nothing is watched

private:
    friend class WorkLimit;
    static bool runsOut(); // true once

    const TimeGuard* const outer_;
    const std::chrono::seconds timeOfOuter_;
    std::chrono::nanoseconds leftOfOuter_{};
};

}
