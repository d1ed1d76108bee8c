#pragma once

#include <cstdint>

namespace os {

// Seconds since 1970, UTC.
std::int64_t now();

// Sixtieths of a second since the machine started.
std::uint32_t tickCount();

struct ZoneOffset {
    std::int32_t seconds; // east of GMT, daylight-saving time with them
    bool isDaylight; // daylight-saving time is in effect
};
// The machine's, at this moment.
ZoneOffset localZone();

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
