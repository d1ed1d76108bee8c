#pragma once

#include "forms/engine/base/time_of_day.h"

#include <compare>
#include <ctime>

// The number of days of the month, from 1 to 12.
std::int32_t GetMonthLength(std::int64_t year, std::int64_t month);
// Raises EngineError::invalidYear for a bad year, invalidMonth for a month and invalidDay for a
// day.
void ValidateDate(std::int64_t year, std::int64_t month, std::int64_t day);

// A day of the calendar.
class xqDate {
public:
    // A day that nobody set: as a date of files whose date isn't known.
    xqDate() = default;
    xqDate(std::int64_t year, std::int64_t month, std::int64_t day);
    static xqDate today(bool isLocal = true);
    static xqDate fromTime(std::time_t time, bool isLocal);
    // Fields out of range roll over into the next ones.
    static xqDate fromTm(const std::tm& time);

    std::int64_t getYear() const { return value_ / 10000; }
    std::int64_t getMonth() const { return value_ / 100 % 100; }
    std::int64_t getDay() const { return value_ % 100; }
    // YYYYMMDD.
    std::int64_t getValue() const { return value_; }
    // The day at noon, with its weekday and day of the year.
    std::tm toTm() const;
    // 1 for 1 January 1900. Before that, the day within its year.
    std::int64_t getDayNumber() const;

    friend auto operator<=>(const xqDate&, const xqDate&) = default;

    // 31 March less a month is 3 March, or 2 March in a leap year.
    void subtract(std::int64_t years, std::int64_t months, std::int64_t days);
    void previousDay() { subtract(0, 0, 1); }

private:
    std::int64_t value_ = 0;
};

struct DateFields {
    std::int64_t years = 0;
    std::int64_t months = 0;
    std::int64_t days = 0;

    friend bool operator==(const DateFields&, const DateFields&) = default;
};

// The time between both, whichever is later. From the last day of a month to that of another there
// are whole months.
DateFields DateDifference(const xqDate& a, const xqDate& b);

struct xqDateTime {
    xqDate date;
    xqTimeOfDay time;

    static xqDateTime now(bool isLocal = true);
    static xqDateTime fromTime(std::time_t time, bool isLocal);
    friend auto operator<=>(const xqDateTime&, const xqDateTime&) = default;

    struct Difference {
        DateFields date;
        ClockFields time;
    };
    Difference difference(const xqDateTime& other) const; // whichever is later
};
