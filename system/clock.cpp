#include "system/clock.h"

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
