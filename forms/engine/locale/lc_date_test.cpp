/*
 * Tests how LcDate counts days, reads ISO text, and writes and reads dates by pictures in many
 * locales. Results are mostly compared as text: show turns a date, or the lack of one, into a
 * string, while dateOf makes the dates that are to be written. Tables of fixed cases pin down
 * single rules. The last test writes dates and reads them back by the same picture, which must
 * give the same day number. Throughout, day 1 is 1900-01-01 and day 0 stands for an invalid date.
 */
#include "forms/engine/locale/lc_date.h"
#include "system/clock.h"

#include <gtest/gtest.h>

#include <cstdio>

namespace {

// Stands for a failed read, so that tables can hold good and bad input side by side.
constexpr const char* none = "(none)";

std::string show(const std::optional<LcDate>& date)
{
    if (!date)
        return none;
    char text[32];
    std::snprintf(
        text, sizeof text, "%04d-%02d-%02d", date->getYear(), date->getMonth(), date->getDay());
    return text;
}

LcDate dateOf(const char* iso, const char* locale = "en_US")
{
    // Text that can't be read becomes day 0, which is written as empty text, so a mistyped date in
    // a table fails its row unless the row expects "".
    return LcDate::parseISO(iso, locale).value_or(LcDate(0));
}

// A row for both picture tests. When writing, date is the input and text the result; when reading
// it is the other way round, and date may be none.
struct Case {
    const char* locale;
    const char* date;
    const char* picture;
    const char* text;
};

}

TEST(LcDate, CountsDaysAndWeeks)
{
    EXPECT_EQ(DayNumberFromYMD(1, 1, 0), 1);
    EXPECT_EQ(DayNumberFromYMD(29, 2, 0), 0);
    // Years count from 1900, so 100 is the leap year 2000: 36524 days for the hundred years before
    // it, 31 for January and 29 make 36584. 1900 itself has no 29 February.
    EXPECT_EQ(DayNumberFromYMD(29, 2, 100), 36584);
    EXPECT_EQ(DayNumberFromYMD(31, 12, -1), 0);
    // Cut to 8 bits, 257 would pass for January, and the largest year overflows once 1900 is
    // added. Both must give 0.
    EXPECT_EQ(DayNumberFromYMD(1, 257, 0), 0);
    EXPECT_EQ(DayNumberFromYMD(1, 1, 2147483647), 0);
    // Monday of week 53 of 2004 is 2004-12-27. The year 2003 has 52 weeks, so its week 53 gives 0.
    EXPECT_EQ(DayNumberFromISOWeek(1, 53, 104), 38347);
    EXPECT_EQ(DayNumberFromISOWeek(1, 53, 103), 0);
    EXPECT_EQ(DayNumberFromYearDay(366, 105), 0);

    // Each day is found again by all that it says of itself.
    std::int32_t year = 1900;
    // 150000 days reach into 2310, past 2100, 2200 and 2300, which have no leap day.
    for (std::int32_t day = 1; day < 150000; ++day) {
        const LcDate date(day);
        // Grows by 1 on each 1 January, so the expected year is counted independently of getYear.
        year += day == DayNumberFromYMD(1, 1, year + 1 - 1900);
        // Day 1 was a Monday, so Mondays give 1 and Sundays 0. ISO weeks want 7 for Sunday; weeks
        // of the month want 1 for Sunday up to 7 for Saturday, hence the two conversions below.
        const std::int32_t weekday = day % 7;
        ASSERT_EQ(date.getYear(), year);
        ASSERT_EQ(DayNumberFromYMD(date.getDay(), date.getMonth(), year - 1900), day);
        ASSERT_EQ(DayNumberFromYearDay(date.getDayOfYear(), year - 1900), day);
        ASSERT_EQ(DayNumberFromISOWeek(
                      weekday == 0 ? 7 : weekday, date.getISOWeek(), date.getISOWeekYear() - 1900),
            day);
        ASSERT_EQ(DayNumberFromMonthWeek(
                      weekday + 1, date.getWeekOfMonth(), date.getMonth(), year - 1900),
            day);
    }

    // Weeks of the month start on Sunday. The three days before Sunday 2024-08-04 are week 0, but
    // the six before Sunday 2008-12-07 already count as week 1, which makes 2008-12-29 week 5.
    for (auto [iso, week, year, weekOfMonth] :
        std::initializer_list<std::tuple<const char*, int, int, int>>{{"2005-01-01", 53, 2004, 0},
            {"2008-12-29", 1, 2009, 5}, {"2024-08-01", 31, 2024, 0}, {"2024-08-04", 31, 2024, 1},
            {"2024-09-01", 35, 2024, 1}, {"2024-06-30", 26, 2024, 5}}) {
        EXPECT_EQ(dateOf(iso).getISOWeek(), week) << iso;
        EXPECT_EQ(dateOf(iso).getISOWeekYear(), year) << iso;
        EXPECT_EQ(dateOf(iso).getWeekOfMonth(), weekOfMonth) << iso;
    }
    EXPECT_EQ(LcDate(-5).getYear(), -1);
    EXPECT_EQ(LcDate(2147483647).getYear(), 5881510);
}

TEST(LcDate, ReadsISODates)
{
    // A missing month or day is read as 1. Separators must be used throughout or not at all, a
    // time may follow, and only ASCII digits count, even in an Arabic locale.
    for (auto [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"2024", "2024-01-01"}, {"2024-05", "2024-05-01"}, {"20240517", "2024-05-17"},
             {" 2024-05-17 T10:20", "2024-05-17"}, {"2024-0517", none}, {"24-05-17", none},
             {"2024-05-", none}, {"2024-05-17x", none}, {"2024-02-30", none}, {"1899-12-31", none},
             {"", none}, {"٢٠٢٤", none}})
        EXPECT_EQ(show(LcDate::parseISO(text, "ar_EG")), expected) << text;
}

TEST(LcDate, IsWrittenByPictures)
{
    // 2005-03-07 is a Monday: E counts from Sunday and gives 2, e counts from Monday and gives 1,
    // and J gives 31 + 28 + 7 = 66. Next to WW, YYYY is the year of the ISO week, so 2005-01-01 is
    // in 2004-W53. Thai years began in April until 1940, so March 1940 is 2482 and not 2483.
    for (auto [locale, date, picture, text] : std::initializer_list<Case>{
             {"en_US", "2005-03-07", "EEEE, MMMM DD, YYYY", "Monday, March 07, 2005"},
             {"en_US", "2005-03-07", "E e J JJJ w YY", "2 1 66 066 2 05"},
             {"en_US", "2005-03-07", "ＹＹＹＹ", "２００５"},
             {"en_US", "2005-01-01", "YYYY-'W'WW", "2004-W53"},
             {"en_US", "2005-03-07", "YYYY*MM'x'*'it''s'ttxx", "2005 03x*it's\t\tx"},
             {"en_US", "2005-03-07", "gg YYYY ｇ", "AD 2005 ＡＤ"},
             {"ja_JP", "2005-03-07", "gggYY'年' gY gg ｇｇ gYYYY", "平成17年 H17 平 ㍻ H17"},
             {"ja_JP", "1989-01-08", "gggＹＹＹ'年'", "平成元年"},
             {"ja_JP", "2019-04-30", "gggY", "平成31"}, {"ja_JP", "2019-05-01", "gggY", "令和1"},
             {"ja_JP", "2005-12-15", "ＹＹＹ ＹＹＹＹＹ ＭＭＭ ＭＭＭＭ ＤＤＤＤ",
                 "二〇〇五 二千五 一二 十二 十五"},
             {"zh_TW", "2005-03-07", "gggY", "民國94"},
             {"zh_TW", "2016-03-07", "gggYY gＹＹＹ", "民國105 民國一百零五"},
             {"zh_CN", "2005-03-07", "gYYYY", "2005"}, {"zh_CN", "1930-03-07", "gYYYY", "民国19"},
             {"th_TH", "2005-03-07", "gYYYY", "B.E.2548"},
             {"th_TH", "1940-03-01", "gYYYY", "B.E.2482"},
             {"ko_KR", "2005-03-07", "gYY", "단기4338"},
             {"ko_KR_HANI", "2005-03-07", "gYY", "檀紀4338"}, {"ar_EG", "2005-03-07", "D", "٧"},
             // Pictures that can't be used.
             {"en_US", "2005-03-07", "DDD", ""}, {"en_US", "2005-03-07", "YYY", ""},
             {"en_US", "2005-03-07", "EE", ""}, {"en_US", "2005-03-07", "W WW", ""},
             {"en_US", "2005-03-07", "ＤＤＤ", ""}, {"en_US", "2005-03-07", "D'x", ""},
             {"zh_TW", "2005-03-07", "gggYYY", ""}, {"ja_JP", "2118-03-07", "gY", ""}})
        EXPECT_EQ(dateOf(date, locale).format(picture), text) << locale << ' ' << picture;
    EXPECT_EQ(LcDate(0).format("YYYY"), "");
}

TEST(LcDate, IsReadByPictures)
{
    // A missing day is read as 1, but a missing year or a repeated field fails. "*" takes any
    // number of spaces, even none, while "+" needs one. In "132005" the month is 1 and the day 3,
    // as there is no month 13 and no day 32. An era's name must fit the day: Heisei began on
    // 1989-01-08, so its 5 January of year 1 is refused.
    for (auto [locale, expected, picture, text] :
        std::initializer_list<Case>{{"en_US", "2005-03-07", "MMM D, YYYY", "mar 7, 2005"},
            {"en_US", none, "MMM D, YYYY", "Mar 7 2005"},
            {"en_US", "2005-03-07", "D*MMMM*YYYY", "7   March2005"},
            {"en_US", none, "D+MMMM+YYYY", "7March 2005"},
            {"en_US", "2029-01-02", "YY-MM-DD", "29-01-02"},
            {"en_US", "1930-01-02", "YY-MM-DD", "30-01-02"},
            {"en_US", "2005-03-01", "YYYY-MM", "2005-03"}, {"en_US", none, "MM-DD", "03-07"},
            {"en_US", "2005-03-07", "YYYY-JJJ", "2005-066"},
            {"en_US", "2004-12-27", "YYYY-'W'WW-e", "2004-W53-1"},
            {"en_US", "2004-12-27", "EEEE, YYYY-'W'WW", "Monday, 2004-W53"},
            {"en_US", "2024-08-06", "E w M/YYYY", "3 1 8/2024"},
            {"ar_EG", "2005-03-07", "D MMMM YYYY", "7 مارس 2005"},
            {"en_US", none, "YYYY-MM-DD", "2005-03-7"}, {"en_US", none, "YYYY D D", "2005 1 1"},
            {"en_US", none, "YYYY MM G", "2005 03 BC"},
            {"en_US", "2005-03-01", "YYYY MM G", "2005 03 AD"},
            {"en_US", "2005-11-03", "MDYYYY", "1132005"},
            {"en_US", "2005-01-03", "MDYYYY", "132005"},
            {"en_US", none, "MMM D, YYYY'", "Mar 7, 2005"}, {"en_US", none, "YYYY-MM", ""},
            {"ja_JP", "2005-03-07", "gggYY'年'M'月'D'日'", "平成17年3月7日"},
            {"ja_JP", "2005-03-07", "YYYY'年'M'月'D'日'EEEE", "2005年3月7日"},
            {"ja_JP", none, "gggYY'年'MM'月'DD'日'", "平成01年01月05日"},
            {"ja_JP", none, "gggYY'年'MM'月'DD'日'", "昭和64年01月08日"},
            // As years after the era's end were once written.
            {"ja_JP", "2024-05-17", "gggYY'年'M'月'D'日'", "平成36年5月17日"},
            {"ja_JP", "2024-05-17", "gYYMMDD", "R060517"},
            {"ko_KR", "2005-03-07", "gYY-M-D", "단기4338-3-7"},
            {"zh_TW", "2005-03-07", "gggYYMMDD", "民國940307"},
            {"zh_TW", "2024-03-07", "gggYYMMDD", "民國1130307"},
            {"zh_CN", "2005-03-07", "gYY-M-D", "2005-3-7"},
            {"th_TH", "1998-03-07", "D/M/gYY", "7/3/B.E.41"}})
        EXPECT_EQ(show(LcDate::parse(text, picture, locale)), expected) << picture << ' ' << text;
    // The last argument moves the start of the hundred years that YY stands for: with 0, 99 is
    // 2099, while by default 30 is already 1930.
    EXPECT_EQ(show(LcDate::parse("99-01-02", "YY-MM-DD", "en_US", 0)), "2099-01-02");
}

TEST(LcDate, IsReadAsItWasWritten)
{
    // The days lie at the ends of months and on both sides of era changes, such as 7-30 for 1912,
    // 12-24 and 12-25 for 1926, and 4-30 and 5-1 for 2019. 29 February gives 0 outside leap years
    // and is left out.
    const auto daysOf = [](std::initializer_list<int> years) {
        std::vector<std::int32_t> days;
        for (const int year : years)
            for (auto [month, day] : std::initializer_list<std::pair<int, int>>{{1, 1}, {1, 7},
                     {2, 28}, {2, 29}, {3, 31}, {4, 1}, {4, 30}, {5, 1}, {6, 9}, {7, 30}, {8, 12},
                     {9, 10}, {10, 11}, {11, 22}, {12, 24}, {12, 25}, {12, 31}})
                if (const std::int32_t number = DayNumberFromYMD(day, month, year - 1900))
                    days.push_back(number);
        return days;
    };
    // A failed ASSERT_TRUE leaves only this lambda, so the remaining pictures and locales are
    // still tried.
    const auto expectSame = [](const std::vector<std::int32_t>& days,
                                const xqLocaleFallbackList& locale, const xqString& picture) {
        // Without a full year in the picture, 1926 could come back as 2026, so only the years from
        // 1930 to 2029 can be expected to survive.
        const bool hasShortYear = !picture.find("YYYY") && !picture.find("ＹＹＹ");
        for (const std::int32_t day : days) {
            const LcDate date(day, locale);
            if (hasShortYear && (date.getYear() < 1930 || date.getYear() >= 2030))
                continue;
            const xqString text = date.format(picture);
            const auto read = LcDate::parse(text, picture, locale);
            ASSERT_TRUE(read && read->getDayNumber() == day)
                << locale.getName().c_str() << ' ' << picture.c_str() << ": " << text.c_str()
                << " is " << show(date) << ", not " << show(read);
        }
    };

    // Both years lie within 1930 to 2029, so patterns with short years are tested too, and 2024
    // adds a leap day.
    const auto recentDays = daysOf({1999, 2024});
    for (const LcDataRecord& record : GetBuiltinLocaleTable()) {
        const xqLocaleFallbackList locale(record.name);
        for (const std::int32_t style : {1, 2, 3, 4})
            expectSame(recentDays, locale, locale.getDatePattern(style));
        expectSame(recentDays, locale, "MMM D YYYY G");
    }

    // Japanese eras change in 1912, 1926, 1989 and 2019, the Republic of China counts from 1912,
    // and the Thai new year moved to January in 1941.
    const auto days = daysOf({1900, 1911, 1912, 1926, 1940, 1941, 1949, 1957, 1989, 2019, 2096});
    for (const char* locale :
        {"ja_JP", "ko_KR", "ko_KR_HANI", "zh_CN", "zh_SG", "zh_HK", "zh_TW", "th_TH"})
        for (const char* picture : {"gYYYY-MM-DD", "ｇYYYY MMMM D", "gggYYYYMMDD",
                 "ｇｇＹＹＹＹ-ＭＭ-ＤＤ", "YYYY-MM-DD ggg", "gYY-MM-DD", "gY-M-D", "gYYMMDD"})
            expectSame(days, locale, picture);
    // These locales also read numbers spelled out in ideographs, and a date given by its era year
    // and day of the year.
    for (const char* locale : {"ja_JP", "ko_KR", "ko_KR_HANI", "zh_CN", "zh_TW"})
        for (const char* picture : {"gggYYYY-J", "gＹＹＹ-ＭＭＭ-ＤＤＤ",
                 "gＹＹＹＹＹ-ＭＭＭＭ-ＤＤＤＤ", "ＹＹＹ-ＭＭＭ-ＤＤＤ"})
            expectSame(days, locale, picture);
}
