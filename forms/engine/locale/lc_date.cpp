/*
 * Converts between day numbers and calendar dates, counting from 1 January 1900 as day 1. The free
 * functions check their parts and give 0 for a day that can't be had, which LcDate then treats as
 * invalid. LcDate works out year, month and day from its number on request, and finds ISO weeks
 * through the Thursday of the week.
 */
#include "forms/engine/locale/lc_date.h"

#include "forms/engine/locale/date_eras.h"
#include "forms/engine/locale/picture_runs.h"
#include "system/clock.h"

#include <algorithm>
#include <chrono>
#include <limits>

// Day numbers modulo 7 are weekdays, Sunday being 0.

namespace {

constexpr std::int32_t firstYear = 1900;
constexpr std::int32_t firstDayOf1970 = 25568;
constexpr std::int32_t cycleYears = 400; // after which the calendar repeats itself
// Also a multiple of 7, so weekdays repeat with the cycle.
constexpr std::int32_t cycleDays = 146097;

// Moves the day into 1900 to 2299, because the years of std::chrono end at 32767 and day numbers
// reach far beyond. Day 146098 becomes day 1; getYear adds the 400 years again.
std::chrono::year_month_day inFirstCycle(std::int32_t dayNumber)
{
    using namespace std::chrono;
    return sys_days{days{(dayNumber - 1) % cycleDays + 1 - firstDayOf1970}};
}

std::int32_t isoWeekday(std::int32_t dayNumber) // Monday is 1
{
    // Sunday, 0, becomes 7; the other days keep their number.
    return (dayNumber % 7 + 6) % 7 + 1;
}

// The Sunday before week 1 of the month, whose first day is given.
std::int32_t startOfWeek0(std::int32_t firstOfMonth)
{
    // A month that starts on Sunday to Wednesday has four days in its first week, which is then
    // week 1. For 1 May 2024, a Wednesday, week 0 starts on 21 April.
    const std::int32_t weekday = firstOfMonth % 7;
    return firstOfMonth - weekday - (weekday < 4 ? 7 : 0);
}

// Callers add in 64 bits and narrow the sum here, so a day out of range becomes 0 instead of
// overflowing.
std::int32_t toDayNumber(std::int64_t day)
{
    return day > 0 && day <= std::numeric_limits<std::int32_t>::max()
        ? static_cast<std::int32_t>(day)
        : 0;
}

// The Thursday of the day's week, whose year is that of the week.
LcDate thursdayOf(std::int32_t dayNumber, const xqLocaleFallbackList& locale)
{
    return LcDate(toDayNumber(std::int64_t{dayNumber} + 4 - isoWeekday(dayNumber)), locale);
}

}

std::int32_t DayNumberFromYMD(std::int32_t day, std::int32_t month, std::int32_t year)
{
    using namespace std::chrono;
    if (year < 0 || month < 1 || month > 12 || day < 1 || day > 31)
        return 0;
    // Leap years repeat after 400 years, so the date can be checked in the first cycle.
    const year_month_day date{std::chrono::year(firstYear + year % cycleYears),
        std::chrono::month(static_cast<unsigned>(month)),
        std::chrono::day(static_cast<unsigned>(day))};
    if (!date.ok())
        return 0;
    return toDayNumber(std::int64_t{year / cycleYears} * cycleDays + firstDayOf1970
        + sys_days{date}.time_since_epoch().count());
}

std::int32_t DayNumberFromYearDay(std::int32_t dayOfYear, std::int32_t year)
{
    const std::int32_t first = DayNumberFromYMD(1, 1, year);
    const std::int32_t last = DayNumberFromYMD(31, 12, year);
    // The length of the year is the limit, so day 366 gives 0 in a common year.
    return first > 0 && dayOfYear > 0 && dayOfYear <= last - first + 1 ? first + dayOfYear - 1 : 0;
}

std::int32_t DayNumberFromISOWeek(std::int32_t weekday, std::int32_t week, std::int32_t weekYear)
{
    // 4 January is in week 1 of any ISO year. In 2025 it is a Saturday, so Monday of week 1 comes
    // out as 30 December 2024.
    const std::int32_t inWeek1 = DayNumberFromYMD(4, 1, weekYear);
    if (inWeek1 == 0 || weekday < 1 || weekday > 7 || week < 1 || week > 53)
        return 0;
    const std::int32_t day
        = toDayNumber(std::int64_t{inWeek1} - isoWeekday(inWeek1) + (week - 1) * 7 + weekday);
    return LcDate(day).getISOWeek() == week ? day : 0; // few years have a week 53
}

std::int32_t DayNumberFromMonthWeek(
    std::int32_t weekday, std::int32_t week, std::int32_t month, std::int32_t year)
{
    const std::int32_t first = DayNumberFromYMD(1, month, year);
    if (first == 0 || weekday > 7 || week < 0 || week > 5)
        return 0;
    // Weekdays count from Sunday as 1, and lower ones are taken as Sunday. The day may lie in a
    // neighbouring month: Sunday of week 1 of May 2024 is 28 April.
    return toDayNumber(std::int64_t{startOfWeek0(first)} + week * 7 + std::max(weekday, 1) - 1);
}

LcDate::LcDate(std::int32_t dayNumber, const xqLocaleFallbackList& locale)
    : dayNumber_(dayNumber)
    , locale_(locale.forValues())
{
}

LcDate LcDate::today(const xqLocaleFallbackList& locale)
{
    using namespace std::chrono;
    // Rounding down, not towards zero, keeps times before 1970 on the right day.
    const seconds local{os::now() + os::localZone().seconds};
    return LcDate(toDayNumber(floor<days>(local).count() + std::int64_t{firstDayOf1970}), locale);
}

std::int32_t LcDate::getYear() const
{
    if (!isValid())
        return -1;
    return int{inFirstCycle(dayNumber_).year()} + (dayNumber_ - 1) / cycleDays * cycleYears;
}

std::int32_t LcDate::getMonth() const
{
    return isValid() ? static_cast<std::int32_t>(unsigned{inFirstCycle(dayNumber_).month()}) : -1;
}

std::int32_t LcDate::getDay() const
{
    return isValid() ? static_cast<std::int32_t>(unsigned{inFirstCycle(dayNumber_).day()}) : -1;
}

std::int32_t LcDate::getDayOfYear() const
{
    return isValid() ? dayNumber_ - DayNumberFromYMD(1, 1, getYear() - firstYear) + 1 : -1;
}

std::int32_t LcDate::getWeekOfMonth() const
{
    return isValid() ? (dayNumber_ - startOfWeek0(dayNumber_ - getDay() + 1)) / 7 : -1;
}

std::int32_t LcDate::getISOWeek() const
{
    // Rounds up to whole weeks: a Thursday on day 7 of the year is in week 1, one on day 8 in week
    // 2.
    return isValid() ? (thursdayOf(dayNumber_, locale_).getDayOfYear() + 6) / 7 : -1;
}

std::int32_t LcDate::getISOWeekYear() const
{
    return isValid() ? thursdayOf(dayNumber_, locale_).getYear() : -1;
}

const xqString& GetDateSymbols()
{
    static const xqString symbols = "DJMEeYWwGgt"_xq;
    return symbols;
}

const xqString& GetDefaultDatePicture()
{
    static const xqString picture = "MMM D, YYYY"_xq;
    return picture;
}

const xqString& GetISODatePicture()
{
    static const xqString picture = "YYYY-MM-DD"_xq;
    return picture;
}
