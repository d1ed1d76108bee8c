/*
 * Stores a time of day as decimal clock digits, which compare in the right order but cannot be
 * subtracted. Arithmetic therefore splits the digits into fields, turns these into milliseconds
 * and goes back through the constructor, whose checks keep every stored value within one day.
 */
#include "forms/engine/base/time_of_day.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "system/clock.h"

#include <ctime>

namespace {

constexpr std::int64_t dayLength = 24 * 60 * 60 * 1000;

std::int64_t inMilliseconds(const ClockFields& time)
{
    return ((time.hours * 60 + time.minutes) * 60 + time.seconds) * 1000 + time.milliseconds;
}

ClockFields fromMilliseconds(std::int64_t time)
{
    return {time / 3600000, time / 60000 % 60, time / 1000 % 60, time % 1000};
}

}

xqTimeOfDay::xqTimeOfDay(const ClockFields& fields)
{
    const auto check = [](std::int64_t part, std::int64_t limit, std::uint16_t error) {
        if (part < 0 || part >= limit)
            ThrowEngineError(error);
    };
    check(fields.hours, 24, EngineError::invalidHour);
    check(fields.minutes, 60, EngineError::invalidMinute);
    check(fields.seconds, 60, EngineError::invalidSecond);
    check(fields.milliseconds, 1000, EngineError::invalidMillisecond);
    // Two digits per field and three for milliseconds: 14:05:09.007 becomes 140509007.
    value_ = ((fields.hours * 100 + fields.minutes) * 100 + fields.seconds) * 1000
        + fields.milliseconds;
}

xqTimeOfDay xqTimeOfDay::now(bool isLocal)
{
    return fromTime(os::now(), isLocal);
}

xqTimeOfDay xqTimeOfDay::fromTime(std::time_t time, bool isLocal)
{
    std::tm local;
    // When the conversion fails, the time stays in UTC.
    if (isLocal && localtime_r(&time, &local))
        time += local.tm_gmtoff;
    // The remainder of a time before 1970 is negative: -1 gives -1, then 86399, which is 23:59:59.
    const std::int64_t seconds = (time % 86400 + 86400) % 86400;
    return xqTimeOfDay(fromMilliseconds(seconds * 1000));
}

ClockFields xqTimeOfDay::getFields() const
{
    return {value_ / 10000000, value_ / 100000 % 100, value_ / 1000 % 100, value_ % 1000};
}

std::int64_t xqTimeOfDay::subtract(const ClockFields& duration)
{
    const auto [hours, minutes, seconds, milliseconds] = duration;
    const std::int64_t parts[] = {hours, minutes, seconds, milliseconds};
    // The error numbers must follow each other in the order of the fields, as the index is added
    // to the first.
    for (std::uint16_t i = 0; i < 4; ++i) {
        if (parts[i] < 0)
            ThrowEngineError(EngineError::invalidHour + i);
    }
    // Whole days are counted first, which keeps the products below small for long durations. 01:00
    // less 26 hours counts one day and leaves -1 hour; the loop adds a day, giving 23:00 and 2
    // days. Four remainders, each below a day, may need several rounds.
    std::int64_t days = hours / 24 + minutes / 1440 + seconds / 86400 + milliseconds / dayLength;
    std::int64_t time = inMilliseconds(getFields())
        - inMilliseconds({hours % 24, minutes % 1440, seconds % 86400, milliseconds % dayLength});
    for (; time < 0; ++days)
        time += dayLength;
    *this = xqTimeOfDay(fromMilliseconds(time));
    return days;
}

ClockFields xqTimeOfDay::difference(xqTimeOfDay other) const
{
    return fromMilliseconds(
        std::abs(inMilliseconds(getFields()) - inMilliseconds(other.getFields())));
}
