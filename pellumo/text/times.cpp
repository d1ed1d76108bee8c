/*
 * Turns moments counted in seconds since 1970 into records of clock fields and back, and writes
 * and reads those records as strings. A record's zone counts half hours, which cannot express
 * every real offset, so secondsOf asks the system about local time before it reckons with that
 * number. A string is parsed into a record of its own, then checked and completed, and only then
 * stored in the handle's clock. Whoever makes a handle must destroy it.
 */
#include "pellumo/core/errors.h"
#include "pellumo/support/memory.h"
#include "pellumo/text/text.h"
#include "pellumo/text/time_records.h"
#include "system/clock.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <limits>
#include <string>

struct HostTimeRecord {
    HostTimeRec clock;
};

struct HostTimeSpanRecord {
    std::int64_t seconds = 0;
};

namespace pellumo {
namespace {

// Seconds in one step of a record's zone: an offset of 19800 seconds, 5:30 hours, is zone 11.
constexpr std::int64_t zoneUnit = 30 * 60;

std::tm brokenDown(const HostTimeRec& record)
{
    std::tm time{};
    time.tm_year = record.year - 1900;
    time.tm_mon = record.month - 1;
    time.tm_mday = record.day;
    time.tm_hour = record.hour;
    time.tm_min = record.minute;
    time.tm_sec = record.second;
    // With -1, mktime works out itself whether daylight saving holds on that day.
    time.tm_isdst = -1;
    return time;
}

std::int16_t localZoneAt(std::int64_t seconds)
{
    const std::time_t time = seconds;
    std::tm local{};
    localtime_r(&time, &local);
    // The division cuts towards zero, so 5:45 hours, 20700 seconds, also becomes 11.
    return static_cast<std::int16_t>(local.tm_gmtoff / zoneUnit);
}

enum TimeForm : std::int16_t {
    readableForm = 1,
    pdfForm = 2,
};

std::string pdfDate(const HostTimeRec& record)
{
    char text[64];
    // The sign is written apart, from the zone itself: -7 gives 210 minutes and thus -03'30'.
    const int minutes = std::abs(record.zone * 30);
    std::snprintf(text, sizeof text, "D:%04d%02d%02d%02d%02d%02d%c%02d'%02d'", record.year,
        record.month, record.day, record.hour, record.minute, record.second,
        record.zone < 0 ? '-' : '+', minutes / 60, minutes % 60);
    return text;
}

// Fills in what a string does not tell. False for a day or a time that does not exist.
bool complete(HostTimeRec& record, bool hasZone)
{
    std::tm time = brokenDown(record);
    // timegm carries fields that are out of range on into real ones, so a changed field betrays a
    // false date: 30 February 2024 comes back as 1 March.
    timegm(&time);
    if (time.tm_mon + 1 != record.month || time.tm_mday != record.day || time.tm_hour != record.hour
        || time.tm_min != record.minute || time.tm_sec != record.second)
        return false;
    record.dayOfWeek = static_cast<std::int16_t>(time.tm_wday);
    if (!hasZone) {
        std::tm local = brokenDown(record);
        // Without a zone the fields are taken as local time, with the offset that holds on that
        // very day.
        record.zone = localZoneAt(std::mktime(&local));
    }
    return true;
}

bool readPdfDate(const char* string, HostTimeRec& record)
{
    char sign = 0;
    int hours = 0;
    int minutes = 0;
    if (std::sscanf(string, "D:%4hd%2hd%2hd%2hd%2hd%2hd%c%2d'%2d", &record.year, &record.month,
            &record.day, &record.hour, &record.minute, &record.second, &sign, &hours, &minutes)
        < 6)
        return false;
    // A Z is read as the sign too, with no hours behind it: that gives zone 0, and complete does
    // not put the local one in its place.
    record.zone = static_cast<std::int16_t>((sign == '-' ? -1 : 1) * (hours * 60 + minutes) / 30);
    return complete(record, sign != 0);
}

bool readReadableDate(const char* string, HostTimeRec& record)
{
    return std::sscanf(string, "%4hd-%2hd-%2hd %2hd:%2hd:%2hd", &record.year, &record.month,
               &record.day, &record.hour, &record.minute, &record.second)
        == 6
        && complete(record, false);
}

}

HostTimeRec localRecord(std::int64_t seconds)
{
    const std::time_t time = seconds;
    std::tm local{};
    localtime_r(&time, &local);
    return {static_cast<std::int16_t>(local.tm_year + 1900),
        static_cast<std::int16_t>(local.tm_mon + 1), static_cast<std::int16_t>(local.tm_mday),
        static_cast<std::int16_t>(local.tm_hour), static_cast<std::int16_t>(local.tm_min),
        static_cast<std::int16_t>(local.tm_sec), 0, static_cast<std::int16_t>(local.tm_wday),
        static_cast<std::int16_t>(local.tm_gmtoff / zoneUnit)};
}

std::int64_t secondsOf(const HostTimeRec& record)
{
    // Where the local zone is no multiple of half an hour, only the system knows what a local clock
    // means.
    std::tm local = brokenDown(record);
    // Kathmandu's 05:15 has zone 11. Taking 5:30 hours off would give 23:45 UTC, where mktime
    // finds the true 23:30.
    const std::int64_t seconds = std::mktime(&local);
    if (localZoneAt(seconds) == record.zone)
        return seconds;
    // Built anew, because mktime may have altered the first one.
    std::tm utc = brokenDown(record);
    return timegm(&utc) - record.zone * zoneUnit;
}

namespace text {

HostTime newTime()
{
    return new HostTimeRecord{{1970, 1, 1, 0, 0, 0, 0, 4, 0}};
}

void destroyTime(HostTime time)
{
    delete time;
}

void setTimeToNow(HostTime time)
{
    time->clock = localRecord(os::now());
}

void setTime(HostTime time, const HostTimeRec* record)
{
    time->clock = *record;
}

void getTimeRecord(HostTime time, HostTimeRec* record)
{
    *record = time->clock;
}

void convertTimeToLocal(HostTime time)
{
    // The moment stays the same: 23:30 in zone 0 becomes 00:30 of the next day in zone 2.
    time->clock = localRecord(secondsOf(time->clock));
}

char* getTimeString(HostTime time, std::int16_t form)
{
    if (form == pdfForm)
        return copyForCaller(pdfDate(time->clock));
    if (form != readableForm)
        raiseError(errBadParameter);
    const HostTimeRec& clock = time->clock;
    char text[64];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", clock.year, clock.month,
        clock.day, clock.hour, clock.minute, clock.second);
    return copyForCaller(text);
}

void setTimeFromString(HostTime time, const char* string, std::int16_t form)
{
    // Parsing may fill part of a record before it fails, so the clock is replaced only after
    // success.
    HostTimeRec record;
    if (form == pdfForm ? readPdfDate(string, record) : readReadableDate(string, record))
        time->clock = record;
}

HostTimeSpan newTimeSpan()
{
    return new HostTimeSpanRecord;
}

void destroyTimeSpan(HostTimeSpan span)
{
    delete span;
}

void getTimeDifference(HostTime later, HostTime earlier, HostTimeSpan span)
{
    span->seconds = secondsOf(later->clock) - secondsOf(earlier->clock);
}

std::int32_t getTimeSpanValue(HostTimeSpan span, bool* overflow)
{
    using Limits = std::numeric_limits<std::int32_t>;
    // Spans that do not fit stop at the nearest limit, and overflow, which may be null, tells of
    // it.
    const std::int64_t value
        = std::clamp<std::int64_t>(span->seconds, Limits::min(), Limits::max());
    if (overflow)
        *overflow = value != span->seconds;
    return static_cast<std::int32_t>(value);
}

}

}
