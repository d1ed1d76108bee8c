/*
 * Checks times and spans with a frozen clock and chosen zones: strings of both forms, the change
 * to local time, strings that cannot be read, and spans too long for their type. Zone switches the
 * time zone of the whole process while it lives.
 */
#include "pellumo/text/text.h"
#include "pellumo/text/time_records.h"
#include "system/clock.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/support.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <string>

using namespace pellumo;

namespace {

// Sets the zone for one scope. Its end unsets TZ and does not bring back an earlier value; tzset
// makes the C library take up the change.
struct Zone {
    explicit Zone(const char* name)
    {
        setenv("TZ", name, 1);
        tzset();
    }
    ~Zone()
    {
        unsetenv("TZ");
        tzset();
    }
};

std::string inForm(HostTime time, std::int16_t form)
{
    char* string = text::getTimeString(time, form);
    const std::string result = string;
    support::freeMemory(string);
    return result;
}

}

TEST(Times, GoThroughStringsAndZones)
{
    constexpr std::int64_t moment = 1709249400; // 2024-02-29 23:30 UTC, a Thursday
    const os::FrozenClock clock{moment};
    // Kathmandu is 5:45 hours ahead, which a record can only note as 5:30. Its clock fields must
    // still lead back to the same moment.
    for (auto [zone, readable, pdf] : {
             std::tuple{"UTC0", "2024-02-29 23:30:00", "D:20240229233000+00'00'"},
             std::tuple{"Asia/Kolkata", "2024-03-01 05:00:00", "D:20240301050000+05'30'"},
             std::tuple{"America/St_Johns", "2024-02-29 20:00:00", "D:20240229200000-03'30'"},
             std::tuple{"Asia/Kathmandu", "2024-03-01 05:15:00", "D:20240301051500+05'30'"},
         }) {
        const Zone local{zone};
        HostTime time = text::newTime();
        text::setTimeToNow(time);
        EXPECT_EQ(inForm(time, 1), readable);
        EXPECT_EQ(inForm(time, 2), pdf);
        for (std::int16_t form : {1, 2}) {
            HostTime again = text::newTime();
            // The readable form names no zone, so reading it back works because the same zone is
            // still set.
            text::setTimeFromString(again, inForm(time, form).c_str(), form);
            HostTimeRec expected, record;
            text::getTimeRecord(time, &expected);
            text::getTimeRecord(again, &record);
            EXPECT_EQ(record, expected) << zone;
            EXPECT_EQ(secondsOf(record), moment) << zone;
            text::destroyTime(again);
        }
        text::destroyTime(time);
    }
}

TEST(Times, OtherZonesBecomeLocal)
{
    // In TZ strings the sign is turned round: UTC-1 lies one hour east, so 23:30 Z is 00:30 on the
    // next day.
    const Zone local{"UTC-1"};
    HostTime time = text::newTime();
    text::setTimeFromString(time, "D:20231231233000Z", 2);
    text::convertTimeToLocal(time);
    EXPECT_EQ(inForm(time, 2), "D:20240101003000+01'00'");
    // A day that does not exist, too few fields and no date at all must each leave the time as it
    // was.
    for (const char* bad : {"D:20240230000000", "D:2024", "nonsense", ""})
        text::setTimeFromString(time, bad, 2);
    EXPECT_EQ(inForm(time, 1), "2024-01-01 00:30:00");
    EXPECT_EQ(catchError([&] { inForm(time, 9); }), errBadParameter);
    text::destroyTime(time);
}

TEST(Times, SpansAreSecondsThatMayNotFit)
{
    HostTime zero = text::newTime();
    HostTime later = text::newTime();
    HostTimeSpan span = text::newTimeSpan();
    bool overflow = true;
    // One day and one second after the start of 1970, where newTime begins: 86400 + 1.
    text::setTimeFromString(later, "D:19700102000001Z", 2);
    text::getTimeDifference(later, zero, span);
    EXPECT_EQ(text::getTimeSpanValue(span, &overflow), 86401);
    EXPECT_FALSE(overflow);
    text::getTimeDifference(zero, later, span);
    EXPECT_EQ(text::getTimeSpanValue(span, nullptr), -86401);
    // That is 4102444800 seconds, more than 32 bits hold.
    text::setTimeFromString(later, "D:21000101000000Z", 2);
    text::getTimeDifference(later, zero, span);
    EXPECT_EQ(text::getTimeSpanValue(span, &overflow), 2147483647);
    EXPECT_TRUE(overflow);
    text::destroyTimeSpan(span);
    text::destroyTime(later);
    text::destroyTime(zero);
}
