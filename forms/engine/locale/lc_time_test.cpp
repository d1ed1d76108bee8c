/*
 * Tests times of day from end to end: made from numbers, read from ISO texts and pictures, written
 * by pictures, shown in the machine's zone and joined with dates. The fixture freezes the clock
 * and sets TZ. A test that needs another place or season sets the zone, then a nested clock, and
 * calls setLocalZone after both, since the offset depends on them. show turns a time into a fixed
 * text, in GMT unless setLocalZone was called, and numberOf builds the number that the constructor
 * takes.
 */
#include "forms/engine/locale/lc_date_time.h"
#include "forms/engine/locale/picture.h"
#include "system/clock.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <ctime>

namespace {

constexpr const char* noTime = "(none)";
constexpr std::int64_t winter = 1704103230; // 1 January 2024, 10:00:30 GMT
constexpr std::int64_t summer = 1719828030; // 1 July 2024, 10:00:30 GMT

// In TZ the sign is turned round: it says what to add to local time to get GMT, so -5:30 lies
// east.
constexpr const char* india = "IST-5:30";
// Daylight time runs from the second Sunday of March to the first of November, so winter falls in
// EST and summer in EDT.
constexpr const char* newYork = "EST5EDT,M3.2.0,M11.1.0";
constexpr const char* berlin = "CET-1CEST,M3.5.0,M10.5.0/3";

std::string show(const std::optional<LcTime>& time)
{
    if (!time)
        return noTime;
    char text[32];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d.%03d", time->getHour(), time->getMinute(),
        time->getSecond(), time->getMillisecond());
    return text;
}

std::int64_t numberOf(int hour, int minute = 0, int second = 0, int millisecond = 0)
{
    // The 64-bit factor widens the product. 10:20 is 37,200 seconds and gives 37200001; an hour of
    // 25 is passed on as it is.
    return ((hour * 60 + minute) * 60 + second) * std::int64_t{1000} + millisecond + 1;
}

// The time is ISO input in the table that is written by pictures, but the expected GMT time in the
// one that is just read.
struct TimeCase {
    const char* locale;
    const char* time;
    const char* picture;
    const char* text;
};

}

class LcTimeTest : public testing::Test {
protected:
    LcTimeTest() { setZone("UTC0"); }
    ~LcTimeTest() override
    {
        unsetenv("TZ");
        // Makes the C library take up the change; unsetenv alone leaves the zone that it has
        // already read.
        tzset();
    }
    static void setZone(const char* zone) { setenv("TZ", zone, 1); }

    os::FrozenClock clock_{winter};
};

TEST_F(LcTimeTest, IsMadeOfANumber)
{
    EXPECT_EQ(show(LcTime(numberOf(1, 2, 3, 4))), "01:02:03.004");
    EXPECT_EQ(LcTime(numberOf(25)).getTimeValue(), numberOf(1));
    // -5 stands for 6 milliseconds before midnight.
    EXPECT_EQ(show(LcTime(-5)), "23:59:59.994");
    for (const std::int64_t number : {0, 86400000, -86400000}) {
        EXPECT_FALSE(LcTime(number).isValid());
        EXPECT_EQ(LcTime(number).getHour(), -1);
        EXPECT_EQ(LcTime(number).format("HH"), "");
    }
    EXPECT_EQ(show(LcTime::now()), "10:00:30.000");
}

TEST_F(LcTimeTest, ReadsISOTimes)
{
    // Expected times are in GMT, so +05:30 takes 5.5 hours off: 10:20:30 becomes 04:50:30. "10-02"
    // is ten o'clock two hours west of GMT. 10:20:30+13:45 falls on the day before and shows as
    // 20:35:30. Decimals beyond three are cut, and Arabic digits are refused even though the
    // locale writes them.
    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"10", "10:00:00.000"}, {"1020", "10:20:00.000"},
             {"2024-05-17T10:20 ", "10:20:00.000"}, {"10:20:30.123Z", "10:20:30.123"},
             {"102030.123", "10:20:30.123"}, {"10:20:30+05:30", "04:50:30.000"},
             {"10:20Z", "10:20:00.000"}, {"10-02", "12:00:00.000"}, {"1020+0530", "04:50:00.000"},
             {"04:59:59.999+05:00", "23:59:59.999"}, {"10:20:30+13:45", "20:35:30.000"},
             {"10:2", noTime}, {"102:30", noTime}, {"24:00", noTime}, {"10:60", noTime},
             {"10:20:30.1", noTime}, {"10:20:3005", noTime}, {"20240512", noTime},
             {"10:20+", noTime}, {"10:20+15:00", noTime}, {"10:20+05:60", noTime},
             {"10:20Zx", noTime}, {"", noTime}, {"١٠", noTime},
             {"10:20:30.1234567+05:30", "04:50:30.123"}})
        EXPECT_EQ(show(LcTime::parseISO(text, "ar_EG")), expected) << text;
}

TEST_F(LcTimeTest, IsWrittenAndReadByPictures)
{
    // Midnight is 24 by K. Three wide letters write the Japanese hour digit by digit, 一五, and four
    // write the minutes as a number, 二十.
    for (auto [locale, time, picture, text] : std::initializer_list<TimeCase>{
             {"en_US", "01:00", "h:MM A", "1:00 AM"}, {"en_US", "12:00", "hh:MM A", "12:00 PM"},
             {"en_US", "00:00", "KK:MM", "24:00"}, {"en_US", "13:05", "k:M AA", "1:5 P"},
             {"en_US", "10:20:30.004", "HH:MM:SS.FFF", "10:20:30.004"},
             {"en_US", "09:30", "HMM", "930"}, {"en_US", "10:20", "HH'h'MMtxx", "10h20\tx"},
             {"en_US", "10:20", "ＨＨ:ＭＭ ｚ", "１０:２０ Ｚ"},
             {"ja_JP", "15:20", "AA h:MM", "午後 3:20"}, {"ko_KR", "05:20", "AA h:MM", "오전 5:20"},
             {"ja_JP", "15:20", "ＨＨＨ'時'ＭＭＭＭ'分'", "一五時二十分"},
             {"ko_KR", "00:20", "ＨＨＨ:ＭＭＭ", "영:이십"}, {"ar_EG", "10:20", "HH:MM", "١٠:٢٠"},
             {"en_US", "10:20", "HH:MM Z z zz ZZ", nullptr}}) {
        const auto value = LcTime::parseISO(time, locale);
        // ZZ writes nothing without an offset, so the text ends in a blank, and reading it back
        // fails for want of a zone.
        if (!text) {
            EXPECT_EQ(value->format(picture), "10:20 GMT Z Z ");
            EXPECT_FALSE(LcTime::parse("10:20 GMT Z Z ", picture, locale));
            continue;
        }
        EXPECT_EQ(value->format(picture), text);
        EXPECT_EQ(show(LcTime::parse(text, picture, locale)), show(value)) << text;
    }
    // Run lengths without a meaning, three wide letters in the default locale, and an unclosed
    // quote: one bad run empties the whole text.
    for (const char* picture : {"F", "FF", "HHH", "AAA", "zzz", "ZZZZ", "ＨＨＨ", "H'x"})
        EXPECT_EQ(LcTime(numberOf(1)).format(picture), "") << picture;

    // An hour by h needs an A, and a text without an hour is no time. HH wants two digits up to
    // 23. ar_EG reads plain digits too. Zone names belong to the locale: en_US reads 10:00 EST as
    // 15:00 GMT, en_GB refuses it.
    for (auto [locale, expected, picture, text] : std::initializer_list<TimeCase>{
             {"en_US", noTime, "h:MM", "10:20"}, {"en_US", "14:00:00.000", "h A", "2 PM"},
             {"en_US", noTime, "MM", "10"}, {"ar_EG", "14:07:00.000", "HH:MM", "14:07"},
             {"en_US", "22:20:00.000", "h:MM A", "10:20 pm"}, {"en_US", noTime, "HH:MM", "24:00"},
             {"en_US", noTime, "h:MM A", "13:00 PM"}, {"en_US", noTime, "HH:MM", "1:00"},
             {"en_US", noTime, "HH:MM H", "10:20 10"}, {"en_US", noTime, "HH:MM:SS", "10:20"},
             {"en_US", "10:20:00.000", "HH*MM", "10   20"},
             {"en_US", "08:00:00.000", "HH:MM Z", "10:00 GMT+02:00"},
             {"en_US", "15:00:00.000", "HH:MM Z", "10:00 EST"},
             {"en_US", "14:00:00.000", "HH:MM Z", "10:00 EDT"},
             {"pl_PL", "09:00:00.000", "HH:MM Z", "10:00 CET"},
             {"en_GB", "09:00:00.000", "HH:MM Z", "10:00 BST"},
             {"en_GB", noTime, "HH:MM Z", "10:00 EST"},
             {"en_US", "05:00:00.000", "HH:MMz", "10:00+0500"},
             {"en_US", "04:30:00.000", "HH:MMZZ", "10:00+05'30'"},
             {"en_US", noTime, "HH:MMZZ", "10:00+05'30"}, {"en_US", noTime, "HH:MMZZ", "10:00+"}})
        EXPECT_EQ(show(LcTime::parse(text, picture, locale)), expected) << picture << ' ' << text;
}

TEST_F(LcTimeTest, IsShownInTheMachinesZone)
{
    // The zones stand in the order of the picture: Z, z, zz, ZZ, ZZZ. Where a locale has no name
    // for the zone, Z gives GMT and the offset. SST comes from the locale, not from the SGT in TZ.
    const struct {
        const char* zone;
        std::int64_t now;
        const char* locale;
        const char* text;
    } cases[] = {{newYork, summer, "en_US", "06:20 EDT -0400 -04:00 -04'00' -04'00'"},
        {newYork, winter, "en_US", "05:20 EST -0500 -05:00 -05'00' -05'00'"},
        {india, winter, "hi_IN", "15:50 GMT+05:30 +0530 +05:30 +05'30' +05'30'"},
        {berlin, summer, "pl_PL", "12:20 CEST +0200 +02:00 +02'00' +02'00'"},
        {berlin, winter, "de_DE", "11:20 GMT+01:00 +0100 +01:00 +01'00' +01'00'"},
        {"SGT-8", winter, "en_SG", "18:20 SST +0800 +08:00 +08'00' +08'00'"},
        {"UTC0", winter, "en_GB", "10:20 GMT Z Z  Z"}};
    for (const auto& [zone, now, locale, text] : cases) {
        setZone(zone);
        const os::FrozenClock clock(now);
        LcTime time(numberOf(10, 20), locale);
        time.setLocalZone();
        EXPECT_EQ(time.format("HH:MM Z z zz ZZ ZZZ"), text) << zone;
    }
}

TEST_F(LcTimeTest, IsReadAsItWasWritten)
{
    std::vector<std::int64_t> numbers;
    // Hours around midnight and noon, where the 12-hour symbols turn over.
    for (const int hour : {0, 9, 11, 12, 13, 23})
        for (const int minute : {0, 59})
            numbers.push_back(numberOf(hour, minute, 5, 999));
    const auto expectSame = [&](const xqLocaleFallbackList& locale, const xqString& picture) {
        for (const std::int64_t number : numbers) {
            LcTime time(number, locale);
            time.setLocalZone();
            const xqString text = time.format(picture);
            auto read = LcTime::parse(text, picture, locale);
            // A read time starts out shown in GMT and has to be moved to the zone before the two
            // can be compared.
            if (read)
                read->setLocalZone();
            ASSERT_TRUE(read && read->format(picture) == text && read->getHour() == time.getHour()
                && read->getMinute() == time.getMinute())
                << locale.getName().c_str() << ' ' << picture.c_str() << ": " << text.c_str()
                << " is " << show(time) << ", not " << show(read);
        }
    };
    // Zones with half and quarter hours on both sides of GMT, and daylight time in January for the
    // one whose rule runs from September to April.
    const struct {
        const char* zone;
        std::int64_t now;
    } moments[] = {{"UTC0", winter}, {india, winter}, {newYork, summer},
        {"CHT-12:45CHD,M9.5.0,M4.1.0", winter}, {"NST3:30NDT,M3.2.0,M11.1.0", summer}};
    for (const auto& [zone, now] : moments) {
        setZone(zone);
        const os::FrozenClock clock(now);
        for (const LcDataRecord& record : GetBuiltinLocaleTable()) {
            const xqLocaleFallbackList locale(record.name);
            for (const std::int32_t style : {1, 2, 4})
                expectSame(locale, locale.getTimePattern(style));
            expectSame(locale, "AA hh:MM:SS.FFFzz");
        }
        // HHMMSSFFFz has no separators, so the reader has to part the digits by run length.
        for (const char* picture : {"HH:MM:SS ZZ", "HH:MM:SSZZZ", "HHMMSSFFFz", "KMMｚｚ"})
            expectSame("ar_EG", picture);
    }
}

TEST_F(LcTimeTest, CarriesTheDate)
{
    const auto read = [](const char* text) {
        const LcDateTime value = LcDateTime::fromISO(text, "en_US", "en_US");
        return std::string(value.format("YYYY-MM-DDTHH:MM:SS"));
    };
    EXPECT_EQ(read("2024-05-17T10:20:30Z"), "2024-05-17T10:20:30");
    setZone(india);
    // 20:00 plus 5:30 is 25:30, which moves the date on by a day and here the year too.
    EXPECT_EQ(read("2024-12-31T20:00Z"), "2025-01-01T01:30:00");
    EXPECT_EQ(read("2024-12-31T20:00"), "2024-12-31T20:00:00");
    // This is 10:10 GMT on the 30th, then 15:40 in India.
    EXPECT_EQ(read("2024-12-31T00:10+14:00"), "2024-12-30T15:40:00");
    setZone(newYork);
    EXPECT_EQ(read("2024-03-01T04:00Z"), "2024-02-29T23:00:00");
    EXPECT_EQ(read("2024-03-01"), "");

    const os::FrozenClock clock(winter - 8 * 60 * 60);
    EXPECT_EQ(LcDateTime::now().format("YYYY-MM-DDTHH:MM"), "2023-12-31T21:00");
    EXPECT_EQ(LcDateTime::now().format("YYYY-MM-DD HH:MM"), "");
    EXPECT_FALSE(LcDateTime::fromISO("2024", {}, {}).time.isValid());
    EXPECT_EQ(LcDateTime::fromISO("10:20", {}, {}).time.getHour(), 10);
}

// What is typed and what is stored mean the same everywhere.
TEST_F(LcTimeTest, ValuesDependOnNoMachine)
{
    // With X12 and X-14, twelve hours west and fourteen east, a value that was moved by the zone
    // would change its date or hour.
    for (const char* zone : {"UTC0", india, newYork, "X12", "X-14"}) {
        setZone(zone);
        for (const char* user : {"en_US.UTF-8", "ar_EG.UTF-8", "ja_JP.UTF-8"}) {
            setenv("LC_ALL", user, 1);
            std::setlocale(LC_ALL, "");
            for (auto [picture, text, value] : std::initializer_list<std::array<const char*, 3>>{
                     {"date{D. MMMM YYYY}", "7. März 2005", "2005-03-07"},
                     {"time{HH:MM:SS.FFF}", "23:59:59.999", "23:59:59.999"},
                     {"time{HH:MM}", "00:00", "00:00:00"}, {"time.short{}", "14:07", "14:07:00"},
                     {"date.short{} time.short{}", "05.03.24 23:30", "2024-03-05T23:30:00"},
                     {"datetime.medium{}", "05.03.2024 00:30:05", "2024-03-05T00:30:05"},
                     {"date{YYYYMMDD}time{HHMMSS}", "20240305140709", "2024-03-05T14:07:09"}}) {
                EXPECT_EQ(xqPicture::parse("de_DE", text, picture).text, value) << zone;
                EXPECT_EQ(xqPicture::format("de_DE", value, picture).text, text) << zone;
            }
        }
        unsetenv("LC_ALL");
    }
    // The C locale is shared by the whole process, so it is put back for what runs later.
    std::setlocale(LC_ALL, "C");
    setZone(india);
    // A value with a zone does move: 20:00 GMT is 01:30 in India, and the date goes along even if
    // no time is shown.
    for (auto [picture, text] : std::initializer_list<std::pair<const char*, const char*>>{
             {"date{D MMM}Ttime{HH:MM}", "1 JanT01:30"}, {"date{D MMM}", "1 Jan"}})
        EXPECT_EQ(xqPicture::format("en_US", "2024-12-31T20:00Z", picture).text, text);
}
