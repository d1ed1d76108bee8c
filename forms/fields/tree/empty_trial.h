#pragma once

#include "forms/util/values/count_guard.h"

#include <cstdint>

// While one lives, the program tries what a form calculates of nothing. Scripts that need an answer
// fail then, and nobody is to hear of that.
class EmptyTrial {
public:
    static bool isRunning() { return count_ > 0; }

private:
    static inline std::int32_t count_ = 0;
    const CountGuard running_{&count_};
};
