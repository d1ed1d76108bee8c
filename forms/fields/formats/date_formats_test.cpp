/*
 * Checks that dates survive the way from typed text to a PDF date string and back, with the
 * picture taken from a field's format script. The tests of dates build a form with showForm and
 * then look fields up by name, since the parser is handed a field and no picture; the test of
 * times needs no form. The zone is fixed when the program starts, so the results don't depend on
 * the machine that runs them.
 */
#include "forms/fields/formats/date_formats.h"

#include "forms/document/scripts/testing.h"
#include "forms/util/strings/numbers.h"

#include <cstdlib>

namespace {

// Far from UTC, and set before the engine first asks for the zone.
const int zone = setenv("TZ", "Pacific/Auckland", true);

class DateFormats : public FormScriptTest {
protected:
    static CAS::Text hostText(const std::string& utf8) { return text(utf8).toText(); }
    static std::string call(const std::string& picture)
    {
        return "AFDate_FormatEx(\"" + picture + "\");";
    }
};

TEST_F(DateFormats, ADateKeepsItsDayAndHourOnItsWayOutAndIn)
{
    // The canonical date goes as deep as its picture: a day gives eight digits, HH adds two and
    // h:MM four, so 11:30 pm ends in 2330.
    for (const auto& [picture, shown, canonical] :
        std::initializer_list<std::array<std::string, 3>>{
            {"mm/dd/yy", "03/05/24", "D:20240305"},
            {"m/d/yy h:MM tt", "7/1/24 11:30 pm", "D:202407012330"},
            {"yyyy-mm-dd HH", "2024-12-31 23", "D:2024123123"},
        }) {
        showForm({textField("a", actions({{"F", call(picture)}}))});
        EXPECT_EQ(utf8(ParseFieldDateToPDFDate(*find("a"), text(shown))), canonical);
        EXPECT_EQ(
            FormatPDFDateByScript(hostText(canonical), hostText(call(picture))).utf8(), shown);
    }
    // Midnight in UTC is noon in Auckland in July, when its clocks are twelve hours ahead.
    EXPECT_EQ(FormatPDFDateByScript(hostText("D:20240701000000Z"), hostText(call("d日 HH"))).utf8(),
        "1日 12");
    // Two digits don't make a full year, so the input comes back unchanged.
    EXPECT_EQ(FormatPDFDateByScript(hostText("D:20"), hostText(call("yyyy"))).utf8(), "D:20");
}

TEST_F(DateFormats, OnlyDatesOfDateFieldsAreRead)
{
    showForm({textField("date", actions({{"F", "AFDate_Format(2);"}})),
        textField("number", actions({{"F", "AFNumber_Format(2, 0);"}}))});
    HostTimeRec time;
    EXPECT_FALSE(ParseFieldDateToPDFDate(*find("number"), text("03/05/24")));
    // Even in the leap year 2024 February has no 30th, and the day isn't rolled over into March.
    EXPECT_FALSE(ParseFieldDateTime(*find("date"), hostText("02/30/24"), time));
    ASSERT_TRUE(ParseFieldDateTime(*find("date"), hostText("12/31/23"), time));
    // The year 23 becomes 2023, whose last day was a Sunday, counted as 0.
    EXPECT_EQ(std::tuple(time.year, time.month, time.day, time.dayOfWeek, time.zone),
        std::tuple(2023, 12, 31, 0, 26));
    // The script removes the field and then throws while the parser is still at work on it. The
    // call has to end without a date.
    run("AFParseDateEx = function () { removeField('date'); throw 1 }");
    EXPECT_FALSE(ParseFieldDateToPDFDate(*find("date"), text("x")));
}

TEST_F(DateFormats, NoYearIsAddedToWhatPeopleHaveWritten)
{
    showForm({textField("german", actions({{"F", call("dd.mm.yyyy")}})),
        textField("english", actions({{"F", call("m/d/yy h:MM tt")}})),
        textField("iso", actions({{"F", call("yyyy-mm-dd")}}))});
    // The last column is asked of the text alone, without a field. So it can be true where the
    // field's picture allows no date, as for 31/12/25, and false where a date is read, as for
    // 05072025.
    for (const auto& [field, written, date, isDayAlone] :
        std::initializer_list<std::tuple<const char*, const char*, const char*, bool>>{
            {"german", "5.7.2025", "D:20250705", true},
            {"german", " 5. 7. 2025", "D:20250705", true},
            {"german", "5.7.25", "D:20250705", true},
            {"german", "05072025", "D:20250705", false},
            {"german", "5. März 2025", "D:20250305", true},
            {"german", "Samstag, 5. Juli 2025", "D:20250705", false},
            {"german", "5.7.", "", false},
            {"german", "26.7.", "", false},
            {"german", "5. März", "", false},
            {"german", "5.7. 15", "D:20150705", false},
            {"german", "7/5 3pm", "", false},
            {"english", "July 5", "", false},
            {"english", "July 5, 2025", "D:202507050000", true},
            {"english", "7/5/25 3:10 pm", "D:202507051510", false},
            {"iso", "31/12/25", "", true}, // it may be in 2031
            {"iso", "31.12.25", "D:20251231", true},
        }) {
        EXPECT_EQ(utf8(ParseFieldDateToPDFDate(*find(field), text(written))), date) << written;
        EXPECT_EQ(IsDayWithYear(hostText(written)), isDayAlone) << written;
    }
}

TEST_F(DateFormats, TimesAreReadLeniently)
{
    // Minutes out of range are drawn back to 59 rather than refused, even when the number needs
    // more than 32 bits. A fourth number is ignored, and 12 am is hour 0 while 12 pm stays 12.
    for (const auto& [words, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"0730", "7:30:0"},
             {"at 7:05 PM", "19:5:0"},
             {"12:30 pm", "12:30:0"},
             {"12:30 am", "0:30:0"},
             {"at 12:30", "12:30:0"},
             {"2460", "23:0:0"},
             {"1.99999999999.3.4", "1:59:3"},
             {"", "0:0:0"},
         }) {
        HostTimeRec time;
        ParseTimeText(hostText(words), time);
        EXPECT_EQ(FormatString("%d:%d:%d", time.hour, time.minute, time.second), expected) << words;
    }
}

}
