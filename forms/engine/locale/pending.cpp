/*
 * Gives the date and time classes bodies under which no value is known: parsing yields nothing,
 * the calendar and clock fields read -1 and formatting yields empty text. In picture.cpp the date
 * and time alternatives therefore fit no value, and the search goes on to the next one. The symbol
 * strings are filled in all the same, so pictures can still be told apart by category.
 */
#include "forms/engine/locale/lc_date_time.h"

// No text is a date or a time yet.

LcDate::LcDate(std::int32_t dayNumber, const xqLocaleFallbackList& locale)
    : dayNumber_(dayNumber)
    , locale_(locale)
{
}
std::optional<LcDate> LcDate::parseISO(const xqString&, const xqLocaleFallbackList&)
{
    return std::nullopt;
}
std::int32_t LcDate::getYear() const
{
    return -1;
}
std::int32_t LcDate::getMonth() const
{
    return -1;
}
std::int32_t LcDate::getDay() const
{
    return -1;
}

LcTime::LcTime(std::int64_t, const xqLocaleFallbackList& locale)
    : locale_(locale)
{
}
std::optional<LcTime> LcTime::parseISO(const xqString&, const xqLocaleFallbackList&)
{
    return std::nullopt;
}
std::int32_t LcTime::getHour() const
{
    return -1;
}
std::int32_t LcTime::getMinute() const
{
    return -1;
}
std::int32_t LcTime::getSecond() const
{
    return -1;
}

LcDateTime LcDateTime::fromISO(
    const xqString&, const xqLocaleFallbackList& dateLocale, const xqLocaleFallbackList& timeLocale)
{
    // Each part keeps its own locale, as the two may differ.
    return {LcDate(0, dateLocale), LcTime(0, timeLocale)};
}

std::optional<LcDate> LcDate::parse(
    const xqString&, const xqString&, const xqLocaleFallbackList&, std::int32_t)
{
    return std::nullopt;
}
xqString LcDate::format(const xqString&) const
{
    return xqString::getEmpty();
}
const xqString& GetDateSymbols()
{
    // Static, for findSymbols hands out a pointer to it that must stay valid after the call.
    static const xqString symbols = "DJMEeYWwGgt"_xq;
    return symbols;
}
const xqString& GetISODatePicture()
{
    static const xqString picture = "YYYY-MM-DD"_xq;
    return picture;
}

std::optional<LcTime> LcTime::parse(const xqString&, const xqString&, const xqLocaleFallbackList&)
{
    return std::nullopt;
}
void LcTime::setLocalZone() { }
std::int32_t LcTime::getTimeValue() const
{
    return 0;
}
std::int32_t LcTime::getMillisecond() const
{
    return -1;
}
xqString LcTime::format(const xqString&) const
{
    return xqString::getEmpty();
}
const xqString& GetTimeSymbols()
{
    static const xqString symbols = "hkHKMSFAZzt"_xq;
    return symbols;
}
