/*
 * Joins a date and a time into one value, read from ISO text or the clock and written by a picture
 * with a "T" between the halves. The time is put into the machine's zone first, since only then
 * does its day shift tell how far the date must move.
 */
#include "forms/engine/locale/lc_date_time.h"

LcDate MoveToZone(const LcDate& date, const LcTime& time)
{
    return LcDate(date.getDayNumber() + time.getDayShift(), date.getLocale());
}

LcDateTime LcDateTime::now()
{
    LcDateTime result{LcDate::today(), LcTime::now()};
    result.time.setLocalZone();
    return result;
}

LcDateTime LcDateTime::fromISO(const xqString& text, const xqLocaleFallbackList& dateLocale,
    const xqLocaleFallbackList& timeLocale)
{
    const auto date = LcDate::parseISO(text, dateLocale);
    // "2024" is a year, not a time.
    const auto time
        = date && !text.containsChar('T') ? std::nullopt : LcTime::parseISO(text, timeLocale);
    LcDateTime result{date.value_or(LcDate(0, dateLocale)), time.value_or(LcTime(0, timeLocale))};
    result.time.setLocalZone();
    // An invalid date must stay so: a shift of 1 would turn day 0 into day 1, which is 1900-01-01.
    if (result.date.isValid())
        result.date = MoveToZone(result.date, result.time);
    return result;
}

xqString LcDateTime::format(const xqString& picture) const
{
    const auto separator = picture.findChar('T');
    if (!separator || !date.isValid() || !time.isValid())
        return xqString::getEmpty();
    xqString result = date.format(picture.substring(0, *separator));
    return result.append("T").append(time.format(picture.substring(*separator + 1)));
}
