/*
 * Compares the reading of dates, the pictures, the fixed forms and the second counts with results
 * written out by hand. The fixture sets the time zone of the process and freezes the clock,
 * because the tested code asks for both. Each test therefore starts with a local zone of 2 half
 * hours, and the former zone is put back afterwards.
 */
#include "forms/util/values/pdf_date.h"

#include "forms/util/strings/numbers.h"
#include "pellumo/testing/host_test.h"
#include "system/clock.h"

#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

namespace {

// One hour ahead of UTC all year, at the start of 2024.
class PdfDateTest : public pellumo::HostTest {
protected:
    // The sign in TZ counts westwards, so "TST-1" lies one hour east of UTC.
    PdfDateTest() { setZone("TST-1"); }
    ~PdfDateTest() override { setZone(before_ ? before_->c_str() : nullptr); }

    static void setZone(const char* zone)
    {
        zone ? setenv("TZ", zone, 1) : unsetenv("TZ");
        // localtime_r() need not look at TZ again by itself.
        tzset();
    }

private:
    // Initialised before the constructor body changes TZ. It is a copy, since setenv() may
    // invalidate what getenv() returned; nullopt means that the variable was not set and has to be
    // removed again.
    const std::optional<std::string> before_
        = std::getenv("TZ") ? std::optional<std::string>(std::getenv("TZ")) : std::nullopt;
    // Midnight UTC on 1 January 2024, which is 01:00 in the zone of the fixture.
    os::FrozenClock clock_{1704067200};
};

std::string describe(const HostTimeRec& r)
{
    return FormatString("%04d-%02d-%02d %02d:%02d:%02d day %d zone %d", r.year, r.month, r.day,
        r.hour, r.minute, r.second, r.dayOfWeek, r.zone);
}

std::string format(const HostTimeRec& date, const char* picture)
{
    return std::string(FormatDateByPicture(date, FormString::plain(picture)).bytes());
}

}

TEST_F(PdfDateTest, ReadsWhatFilesHold)
{
    // Zone 2 is the local one, taken when the seconds are there but no whole zone follows. Dates
    // that stop earlier have 0.
    for (const auto& [text, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"D:2024", "2024-01-01 00:00:00 day 0 zone 0"},
             {"2024X", "2024-01-01 00:00:00 day 0 zone 0"},
             {"D:20240229", "2024-02-29 00:00:00 day 4 zone 0"},
             {"D:20240231", "2024-02-31 00:00:00 day 6 zone 0"},
             {"D:20240101120000", "2024-01-01 12:00:00 day 1 zone 2"},
             {"D:20240101120000Z", "2024-01-01 12:00:00 day 1 zone 0"},
             {"D:20240101120000+05'30'", "2024-01-01 12:00:00 day 1 zone 11"},
             {"D:20240101120000+05'30", "2024-01-01 12:00:00 day 1 zone 10"},
             {"D:20240101120000-08'00'", "2024-01-01 12:00:00 day 1 zone -16"},
             {"D:20240101120000-05'", "2024-01-01 12:00:00 day 1 zone -10"},
             {"D:20240101120000+05", "2024-01-01 12:00:00 day 1 zone 2"},
         }) {
        HostTimeRec date;
        EXPECT_TRUE(ParsePDFDate(text, date)) << text;
        EXPECT_EQ(describe(date), expected) << text;
    }
    // "+0530" fails for want of an apostrophe behind the hours, and "*" is neither sign.
    for (const char* text : {"", "D:202", "D:2024XY", "D:20241301", "D:20240100", "D:20240132",
             "D:20240101240000", "D:20240101126000", "D:20240101120000+0530", "D:2024\xFF\xFF",
             "D:20240101120000*05'00'", "D:20240101120000+25'00'"}) {
        HostTimeRec date;
        EXPECT_FALSE(ParsePDFDate(text, date)) << text;
    }
}

TEST_F(PdfDateTest, PicturesAreFilledInRunByRun)
{
    // The last two values are the weekday, Friday, and the zone, 11 half hours or +05:30.
    const HostTimeRec date{2024, 2, 9, 0, 5, 7, 0, 5, 11};
    // Hour 0 is shown as 12 beside "tt", but as 0 where the "t" is escaped.
    for (const auto& [picture, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"d/m/yy yyyy-mm-dd yyy", "9/2/24 2024-02-09 "},
            {"ddd, d mmm; dddd mmmm", "Fri, 9 Feb; Friday February"},
            {"h:MM tt|H|HH|s|ss|t|ttt", "12:05 am| 0|00| 7|07|a|"},
            {"h\\t MM\\m", "0t 05m"},
            {"Z z ZZ", "+05'30' +0530 +05'30'"},
            {"\\yyyy\\", "y"},
            {"HH:MM Z x", "00:05 +05'30' x"},
        })
        EXPECT_EQ(format(date, picture), expected) << picture;
    // Month 13 and weekday 9 lie outside the name tables, so only the full stop is left.
    EXPECT_EQ(format({2024, 13, 1, 0, 0, 0, 0, 9}, "mmmddd."), ".") << "no such names";
}

TEST_F(PdfDateTest, JapaneseErasCountFromTheirFirstYear)
{
    EXPECT_EQ(format({1868, 9, 7}, "j"), "1868");
    EXPECT_EQ(format({1989, 1, 7}, "jjj"), "64");
    EXPECT_EQ(format({1989, 1, 8}, "jjj"), "1");
    EXPECT_EQ(format({2024, 1, 1}, "jjj"), "36");
    EXPECT_NE(format({1989, 1, 7}, "jj"), format({1989, 1, 8}, "jj"));
}

TEST_F(PdfDateTest, FormsSayTheZoneWhereItMatters)
{
    const HostTimeRec local{2024, 1, 1, 12, 0, 0, 0, 1, 2}, utc{2024, 1, 1, 12, 0, 0, 0, 1, 0};
    const auto write = [](const HostTimeRec& date, DateForm form) {
        return std::string(FormatPDFDateToFormString(date, form).bytes());
    };
    EXPECT_EQ(write(local, DateForm::pdf), "D:20240101120000");
    EXPECT_EQ(write(utc, DateForm::pdf), "D:20240101120000Z");
    EXPECT_EQ(write(local, DateForm::pdfWithZone), "D:20240101120000+01'00'");
    EXPECT_EQ(write(utc, DateForm::plain), "2024.01.01 12:00:00 Z");
    // The picture " Z" still writes its blank when the zone is the local one.
    EXPECT_EQ(write(local, DateForm::display), write(local, DateForm::localDisplay) + " ");
    // The UTC date is moved to local time first, so the two no longer show the same hour.
    EXPECT_NE(write(utc, DateForm::localDisplay), write(local, DateForm::localDisplay));
}

TEST_F(PdfDateTest, SecondsCountFrom1970)
{
    EXPECT_EQ(describe(TimeRecFromSeconds(1704067200)), "2024-01-01 01:00:00 day 1 zone 2");
    EXPECT_EQ(describe(TimeRecFromSeconds(0)), "2024-01-01 01:00:00 day 1 zone 2") << "now";
    // West of UTC this time: -(3 * 60 + 30) = -210.
    setZone("TST+3:30");
    EXPECT_EQ(GetLocalZoneOffset(), -210);
}
