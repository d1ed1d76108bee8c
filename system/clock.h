#pragma once

#include <cstdint>

namespace os {

// Seconds since 1970, UTC.
std::int64_t now();

// Stops the clock while it lives, for tests.
class FrozenClock {
public:
    explicit FrozenClock(std::int64_t seconds);
    ~FrozenClock();
    FrozenClock(const FrozenClock&) = delete;
    FrozenClock& operator=(const FrozenClock&) = delete;

private:
    std::int64_t before_;
};

}
