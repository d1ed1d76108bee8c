/*
 * Checks times of day, dates and their differences against values worked out by hand, and the
 * reading of the clock in UTC and in a local zone. Errors are compared by message id, which
 * errorOf takes from the exception. Tables hold the cases with borrowing and rolling over, and
 * differences are taken in both directions because the order mustn't matter.
 */
#include "forms/engine/base/dates.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "system/clock.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// Returns the first message id of the error that the action raises, or 0 when it raises none.
// Exceptions of other types pass through and fail the test.
template <class Action> std::uint16_t errorOf(Action action)
{
    try {
        action();
    } catch (const xqExFull& error) {
        return error.getFirstMessageId();
    }
    return 0;
}

// Sets the zone of the process for one scope. The C library reads TZ in tzset(), so both ends call
// it. Afterwards TZ is unset, not put back to what it was.
class TimeZone {
public:
    explicit TimeZone(const char* name)
    {
        setenv("TZ", name, 1);
        tzset();
    }
    ~TimeZone()
    {
        unsetenv("TZ");
        tzset();
    }
};

}

TEST(TimeOfDay, HoldsTheDigitsOfTheClock)
{
    // Two digits each for hour, minute and second, then three for milliseconds.
    EXPECT_EQ(xqTimeOfDay({13, 5, 9, 250}).getValue(), 130509250);
    EXPECT_EQ(xqTimeOfDay({23, 59, 59, 999}).getFields(), (ClockFields{23, 59, 59, 999}));
    // The minute is bad as well: the hour must be reported first. The next line does the same for
    // minute and second.
    EXPECT_EQ(errorOf([] { xqTimeOfDay time({24, 60, 0, 0}); }), EngineError::invalidHour);
    EXPECT_EQ(errorOf([] { xqTimeOfDay time({0, 60, 60, 0}); }), EngineError::invalidMinute);
    EXPECT_EQ(errorOf([] { xqTimeOfDay time({0, 0, -1, 0}); }), EngineError::invalidSecond);
    EXPECT_EQ(errorOf([] { xqTimeOfDay time({0, 0, 0, 1000}); }), EngineError::invalidMillisecond);
}

TEST(TimeOfDay, SubtractingBorrowsDays)
{
    const struct {
        ClockFields time;
        ClockFields duration;
        ClockFields result;
        // How many midnights the subtraction goes back over. In the last case each field is one
        // unit short of a day, so the sum is 4 days less 1:01:01.001, and that time remains.
        std::int64_t days;
    } cases[] = {
        {{0, 0, 0, 500}, {0, 0, 0, 1}, {0, 0, 0, 499}, 0},
        {{0, 0, 0, 0}, {0, 0, 0, 1}, {23, 59, 59, 999}, 1},
        {{10, 0, 0, 0}, {25, 0, 0, 0}, {9, 0, 0, 0}, 1},
        {{10, 0, 0, 0}, {11, 0, 0, 0}, {23, 0, 0, 0}, 1},
        {{0, 0, 0, 0}, {23, 1439, 86399, 86399999}, {1, 1, 1, 1}, 4},
    };
    for (const auto& [start, duration, result, days] : cases) {
        xqTimeOfDay time(start);
        EXPECT_EQ(time.subtract(duration), days);
        EXPECT_EQ(time.getFields(), result) << time.getValue();
    }
    // A duration may exceed the clock's ranges, as above, but a negative field is an error.
    EXPECT_EQ(errorOf([] { xqTimeOfDay().subtract({0, -1, 0, 0}); }), EngineError::invalidMinute);
    const xqTimeOfDay early({8, 30, 0, 0});
    const xqTimeOfDay late({10, 15, 0, 0});
    EXPECT_EQ(early.difference(late), (ClockFields{1, 45, 0, 0}));
    EXPECT_EQ(late.difference(early), (ClockFields{1, 45, 0, 0}));
}

TEST(Date, KnowsTheCalendar)
{
    EXPECT_EQ(xqDate(2000, 2, 29).getValue(), 20000229);
    // Several fields are bad in this line and the next, which fixes the order of the checks: year,
    // month, day.
    EXPECT_EQ(errorOf([] { xqDate date(-1, 13, 1); }), EngineError::invalidYear);
    EXPECT_EQ(errorOf([] { xqDate date(2024, 13, 99); }), EngineError::invalidMonth);
    // 1900 is divisible by 100 but not by 400, so it has no 29 February; 2000 above has one.
    EXPECT_EQ(errorOf([] { xqDate date(1900, 2, 29); }), EngineError::invalidDay);
    EXPECT_EQ(errorOf([] { xqDate date(2024, 4, 31); }), EngineError::invalidDay);

    const std::tm time = xqDate(2024, 3, 15).toTm();
    // Friday, counted from Sunday as 0.
    EXPECT_EQ(time.tm_wday, 5);
    // Counted from 0: 31 + 29 + 15 - 1.
    EXPECT_EQ(time.tm_yday, 74);
    EXPECT_EQ(xqDate(1900, 1, 1).getDayNumber(), 1);
    // 1900 had 365 days, so the next year starts with 366.
    EXPECT_EQ(xqDate(1901, 1, 1).getDayNumber(), 366);
    // Before 1900 only the day within the year counts: 31 + 1.
    EXPECT_EQ(xqDate(1600, 2, 1).getDayNumber(), 32);
}

TEST(Date, SubtractingRollsOver)
{
    // Each row has the start, the months and days to take off, and the result. A month before 31
    // March is 31 February, which rolls over by 3 days, or by 2 in a leap year.
    for (const auto& [from, months, days, to] :
        std::initializer_list<std::tuple<xqDate, int, int, xqDate>>{
            {{2024, 3, 1}, 0, 1, {2024, 2, 29}}, {{2024, 1, 1}, 0, 1, {2023, 12, 31}},
            {{2023, 3, 31}, 1, 0, {2023, 3, 3}}, {{2024, 3, 31}, 1, 0, {2024, 3, 2}}}) {
        xqDate date = from;
        date.subtract(0, months, days);
        EXPECT_EQ(date, to) << from.getValue();
    }
}

TEST(Date, DifferencesCountWholeMonths)
{
    const struct {
        xqDate later;
        xqDate earlier;
        DateFields difference;
    } cases[] = {
        {{2023, 2, 28}, {2023, 1, 31}, {0, 1, 0}},
        {{2024, 3, 15}, {2024, 1, 20}, {0, 1, 24}},
        {{2024, 1, 5}, {2022, 12, 10}, {1, 0, 26}},
        {{2023, 3, 1}, {2023, 1, 31}, {0, 1, 1}},
        {{2024, 5, 5}, {2024, 5, 5}, {0, 0, 0}},
    };
    for (const auto& [later, earlier, difference] : cases) {
        EXPECT_EQ(DateDifference(later, earlier), difference) << later.getValue();
        EXPECT_EQ(DateDifference(earlier, later), difference) << later.getValue();
    }

    // Two hours across midnight and New Year: neither a day, a month nor a year may show up.
    const xqDateTime morning{{2024, 1, 1}, xqTimeOfDay({1, 0, 0, 0})};
    const xqDateTime evening{{2023, 12, 31}, xqTimeOfDay({23, 0, 0, 0})};
    for (const auto& difference : {morning.difference(evening), evening.difference(morning)}) {
        EXPECT_EQ(difference.date, DateFields());
        EXPECT_EQ(difference.time, (ClockFields{2, 0, 0, 0}));
    }
}

// Summer time must not move dates in UTC, nor the day when an hour is missing.
TEST(DateTime, ClockIsReadInBothZones)
{
    // In this notation -1 means one hour ahead of UTC. Summer time runs from the last Sunday of
    // March to the last of October, so the clock below shows 1:00 on 1 July, a different day and
    // month than in UTC.
    const TimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    const os::FrozenClock clock(1719788400); // 30 June 2024, 23:00 UTC
    const xqDateTime utc = xqDateTime::now(false);
    EXPECT_EQ(utc.date, xqDate(2024, 6, 30));
    EXPECT_EQ(utc.time, xqTimeOfDay({23, 0, 0, 0}));
    const xqDateTime local = xqDateTime::now();
    EXPECT_EQ(local.date, xqDate(2024, 7, 1));
    EXPECT_EQ(local.time, xqTimeOfDay({1, 0, 0, 0}));
    // The year of this time doesn't fit an int, so gmtime_r fails.
    EXPECT_EQ(errorOf([] { xqDate::fromTime(std::numeric_limits<std::time_t>::max(), false); }),
        EngineError::invalidYear);
}
