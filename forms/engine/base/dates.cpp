/*
 * Does the arithmetic of calendar days and of moments made of a day and a time. A date is one
 * number, YYYYMMDD, checked when it is built, so comparing numbers compares days. Shifting a date
 * goes through std::tm, where timegm rolls the fields over; differences are taken field by field,
 * always later minus earlier, with borrowing as on paper.
 */
#include "forms/engine/base/dates.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "system/clock.h"

#include <algorithm>

namespace {

bool isLeapYear(std::int64_t year)
{
    return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}

std::int64_t dayOfYear(const xqDate& date)
{
    std::int64_t days = date.getDay();
    for (std::int64_t month = 1; month < date.getMonth(); ++month)
        days += GetMonthLength(date.getYear(), month);
    return days;
}

bool isLastOfMonth(const xqDate& date)
{
    return date.getDay() == GetMonthLength(date.getYear(), date.getMonth());
}

DateFields DateDifferenceOrdered(const xqDate& later, const xqDate& earlier)
{
    DateFields difference{later.getYear() - earlier.getYear(),
        later.getMonth() - earlier.getMonth(), later.getDay() - earlier.getDay()};
    // 28 February 2023 less 31 January is one month and -3 days, which becomes one month exactly.
    if (isLastOfMonth(later) && isLastOfMonth(earlier)) {
        difference.days = 0;
    } else if (difference.days < 0) {
        // A day that the month before doesn't have counts as its last one.
        const std::int64_t month = later.getMonth() == 1 ? 12 : later.getMonth() - 1;
        const std::int64_t length = GetMonthLength(later.getYear(), month);
        // 15 March 2024 less 20 January: the 9 days left of February and 15 of March make 24. From
        // 31 January to 1 March 2023, 28 - 31 is raised to 0, which leaves 1 day.
        difference.days = later.getDay() + std::max<std::int64_t>(length - earlier.getDay(), 0);
        --difference.months;
    }
    // 5 January 2024 less 10 December 2022 arrives here with 2 years and -12 months, and ends as 1
    // year, 0 months and 26 days. Months can't be lower than -12, so one year is enough.
    if (difference.months < 0) {
        difference.months += 12;
        --difference.years;
    }
    return difference;
}

}

std::int32_t GetMonthLength(std::int64_t year, std::int64_t month)
{
    if (month == 2)
        return isLeapYear(year) ? 29 : 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

void ValidateDate(std::int64_t year, std::int64_t month, std::int64_t day)
{
    if (year < 0)
        ThrowEngineError(EngineError::invalidYear);
    // Must come before the day's check, which needs a real month for its length.
    if (month < 1 || month > 12)
        ThrowEngineError(EngineError::invalidMonth);
    if (day < 1 || day > GetMonthLength(year, month))
        ThrowEngineError(EngineError::invalidDay);
}

xqDate::xqDate(std::int64_t year, std::int64_t month, std::int64_t day)
{
    ValidateDate(year, month, day);
    value_ = year * 10000 + month * 100 + day;
}

xqDate xqDate::today(bool isLocal)
{
    return fromTime(os::now(), isLocal);
}

xqDate xqDate::fromTime(std::time_t time, bool isLocal)
{
    std::tm fields;
    // Both functions return null when the year doesn't fit the int of std::tm.
    if (!(isLocal ? localtime_r(&time, &fields) : gmtime_r(&time, &fields)))
        ThrowEngineError(EngineError::invalidYear);
    return fromTm(fields);
}

xqDate xqDate::fromTm(const std::tm& time)
{
    std::tm date = time;
    // Normalises the fields in place, as if they were UTC.
    timegm(&date); // no clock change can move the day
    return {std::int64_t{date.tm_year} + 1900, date.tm_mon + 1, date.tm_mday};
}

std::tm xqDate::toTm() const
{
    std::tm time{};
    time.tm_hour = 12;
    time.tm_mday = static_cast<int>(getDay());
    time.tm_mon = static_cast<int>(getMonth()) - 1;
    time.tm_year = static_cast<int>(getYear() - 1900);
    // Day 1, 1 January 1900, was a Monday, which is 1 in std::tm.
    time.tm_wday = static_cast<int>(getDayNumber() % 7);
    time.tm_yday = static_cast<int>(dayOfYear(*this)) - 1;
    return time;
}

std::int64_t xqDate::getDayNumber() const
{
    // Counts the leap years before the given one; the difference of two counts is the number of
    // leap days between them.
    const auto leapYearsBefore
        = [](std::int64_t year) { return (year - 1) / 4 - (year - 1) / 100 + (year - 1) / 400; };
    // An earlier year counts as 1900, so that only the day of the year remains.
    const std::int64_t year = std::max<std::int64_t>(getYear(), 1900);
    return (year - 1900) * 365 + leapYearsBefore(year) - leapYearsBefore(1900) + dayOfYear(*this);
}

void xqDate::subtract(std::int64_t years, std::int64_t months, std::int64_t days)
{
    std::tm time = toTm();
    // The fields may leave their ranges here: fromTm rolls them over in one go, months before
    // days.
    time.tm_year -= static_cast<int>(years);
    time.tm_mon -= static_cast<int>(months);
    time.tm_mday -= static_cast<int>(days);
    *this = fromTm(time);
}

DateFields DateDifference(const xqDate& a, const xqDate& b)
{
    return a < b ? DateDifferenceOrdered(b, a) : DateDifferenceOrdered(a, b);
}

xqDateTime xqDateTime::now(bool isLocal)
{
    // One reading of the clock serves both halves, so midnight can't fall between date and time.
    return fromTime(os::now(), isLocal);
}

xqDateTime xqDateTime::fromTime(std::time_t time, bool isLocal)
{
    return {xqDate::fromTime(time, isLocal), xqTimeOfDay::fromTime(time, isLocal)};
}

xqDateTime::Difference xqDateTime::difference(const xqDateTime& other) const
{
    const xqDateTime& later = std::max(*this, other);
    const xqDateTime& earlier = std::min(*this, other);
    Difference result{{}, later.time.difference(earlier.time)};
    xqDate lastDay = later.date;
    // From 23:00 to 1:00 on the next day, the clock times are 22 hours apart. Those are taken from
    // midnight, which leaves 2 hours, and the last day is dropped. The later date is at least one
    // day ahead here, so it can't fall behind the earlier one.
    if (later.time < earlier.time) { // the last day isn't a whole one
        lastDay.previousDay();
        xqTimeOfDay midnight;
        midnight.subtract(result.time);
        result.time = midnight.getFields();
    }
    result.date = DateDifference(lastDay, earlier.date);
    return result;
}
