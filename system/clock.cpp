#include "system/clock.h"

#include <ctime>
#include <limits>

namespace os {
namespace {

constexpr std::int64_t running = std::numeric_limits<std::int64_t>::min();
std::int64_t frozenAt = running;
std::uint32_t passedTicks = 1; // 0 stands for "never" with those who keep a count
int polls = 0; // since it last moved

}

std::int64_t now()
{
    return frozenAt == running ? std::time(nullptr) : frozenAt;
}

std::uint32_t tickCount()
{
    constexpr int pollsInTick = 100;
    if (++polls == pollsInTick)
        advanceTicks(1);
    return passedTicks;
}

void advanceTicks(std::uint32_t ticks)
{
    passedTicks += ticks;
    polls = 0;
}

ZoneOffset localZone()
{
    tzset(); // localtime_r alone doesn't notice that the zone was changed
    const std::time_t moment = now();
    std::tm local{};
    if (!localtime_r(&moment, &local))
        return {};
    return {static_cast<std::int32_t>(local.tm_gmtoff), local.tm_isdst > 0};
}

FrozenClock::FrozenClock(std::int64_t seconds)
    : before_(frozenAt)
{
    frozenAt = seconds;
}

FrozenClock::~FrozenClock()
{
    frozenAt = before_;
}

}
