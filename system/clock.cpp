#include "system/clock.h"

#include <chrono>
#include <ctime>
#include <limits>

namespace os {
namespace {

constexpr std::int64_t running = std::numeric_limits<std::int64_t>::min();
std::int64_t frozenAt = running;

}

std::int64_t now()
{
    return frozenAt == running ? std::time(nullptr) : frozenAt;
}

std::uint32_t tickCount()
{
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 60>>;
    const auto since = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<std::uint32_t>(std::chrono::duration_cast<Ticks>(since).count());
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
