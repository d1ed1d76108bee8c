#pragma once

#include <chrono>

namespace os {

// A WorkLimit is asked where memory is taken. What goes on without that, or where nobody has
// thought of a limit, ends here: a thread looks at how much of the processor the present one has
// had, and calls `whenUp`, which has to end the process or start it anew. Each file that is read
// meanwhile has the time for itself.
//
// They nest. What is done in an inner one doesn't count in those around it.
class TimeGuard {
public:
    enum class LargeFiles { takeLonger, takeNoLonger };
    explicit TimeGuard(std::chrono::seconds time, LargeFiles large = LargeFiles::takeLonger);
    ~TimeGuard();
    TimeGuard(const TimeGuard&) = delete;

    static void beginNextFile(); // from any thread

    static inline void (*whenUp)() = nullptr; // without one, nothing is watched

private:
    std::chrono::nanoseconds timeForEach() const;

    const TimeGuard* const outer_;
    const std::chrono::seconds time_;
    const LargeFiles large_;
    std::chrono::nanoseconds leftOfOuter_{};
};

}
