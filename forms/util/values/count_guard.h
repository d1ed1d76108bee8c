#pragma once

#include <cstdint>

// Counts one more while it lives. The counter may be null.
class CountGuard {
public:
    explicit CountGuard(std::int32_t* counter)
        : counter_(counter)
    {
        if (counter_)
            ++*counter_;
    }
    ~CountGuard()
    {
        if (counter_)
            --*counter_;
    }
    CountGuard(const CountGuard&) = delete;
    CountGuard& operator=(const CountGuard&) = delete;

private:
    std::int32_t* counter_;
};
