#pragma once

#include <cstdint>

namespace os {

// Seconds since 1970, UTC.
std::int64_t now();

// Sixtieths of a second since the machine started. They pass when somebody waits, and cost no real
// time: the host's event loop says how many, and whoever asks over and over sees them move.
std::uint32_t tickCount();
void advanceTicks(std::uint32_t ticks);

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
