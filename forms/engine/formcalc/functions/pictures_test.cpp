/*
 * Runs small scripts through the engine and compares their results as texts, for locale pictures,
 * dates, times, and formatting and parsing by pictures. The fixture gives each test a fresh engine
 * in en_US and sets the time zone to UTC; tests switch locale or zone midway when they need
 * another. Dates are day numbers with 1 for 1900-01-01, and times are milliseconds after midnight
 * plus 1, so 0 is left for what can't be read.
 */
#include "forms/engine/formcalc/testing.h"
#include "forms/engine/locale/fallback_list.h"

#include <cstdlib>
#include <ctime>

namespace {

struct FormCalcPictures : testing::Test {
    FormCalcPictures()
    {
        setZone("UTC0");
        engine.setLocaleName("en_US");
    }
    // TZ belongs to the whole process, so a zone set by one test has to be undone for those after
    // it.
    ~FormCalcPictures() override { setZone("UTC0"); }
    static void setZone(const char* zone)
    {
        setenv("TZ", zone, 1);
        // Makes the C library take notice of the new TZ.
        tzset();
    }

    FormCalcEngine engine;
};

TEST_F(FormCalcPictures, OfLocales)
{
    // Styles out of range, such as 9 and -1, act as the default style for dates but as style 1 for
    // numbers. Number pictures are compared with each other, not spelled out.
    expectResults(engine,
        {
            {"datefmt()", "MMM D, YYYY"},
            {"datefmt(9)", "MMM D, YYYY"},
            {"datefmt(-1)", "MMM D, YYYY"},
            {"datefmt(1)", "M/D/YY"},
            {"datefmt(2, \"de_DE\")", "DD.MM.YYYY"},
            {"localdatefmt(2, \"de_DE\")", "tt.MM.jjjj"},
            {"timefmt()", "h:MM:SS A"},
            {"timefmt(1, \"de_DE\")", "HH:MM"},
            {"datetimefmt()", "date{MMM D, YYYY} time{h:MM:SS A}"},
            {"datefmt(null)", "null"},
            {"datefmt(1, 2, 3)", "error 30721"},
            {"numfmt(9) == numfmt(1)", "1"},
            {"numfmt(-1) == numfmt(1)", "1"},
            {"numfmt() <> numfmt(1)", "1"},
            {"at(numfmt(2, \"de_DE\"), \"$\") > 1", "1"},
        });
    engine.setLocaleName("de_DE");
    engine.setLocaleName("");
    EXPECT_EQ(runScript(engine, "datefmt()"), "DD.MM.YYYY");
}

TEST_F(FormCalcPictures, OfDates)
{
    // 1900 was no leap year, so March 1 is 31 + 28 + 1 = 60. Two-digit years turn at 30: 29 is
    // 2029 and 30 is 1930. They are 99 years with 25 leap days apart, 99 * 365 + 25 = 36160.
    expectResults(engine,
        {
            {"num2date(1, \"YYYY-MM-DD\")", "1900-01-01"},
            {"date2num(\"1900-01-01\", \"YYYY-MM-DD\")", "1"},
            {"date2num(\"Mar 1, 1900\")", "60"},
            {"num2date(60)", "Mar 1, 1900"},
            {"num2date(45429, \"D. MMMM YYYY\", \"de_DE\")", "18. Mai 2024"},
            {"date2num(\"18. Mai 2024\", \"D. MMMM YYYY\", \"de_DE\")", "45429"},
            {"date2num(\"18. Mai 2024\", \"D. MMMM YYYY\")", "0"},
            {"date2num(\"1/1/29\", \"M/D/YY\") - date2num(\"1/1/30\", \"M/D/YY\")", "36160"},
            {"num2date(0)", ""},
            {"num2date(-5)", ""},
            {"num2date(1e10)", ""},
            {"isodate2num(\"2000\")", "36525"},
            {"isodate2num(\"2000-01-01T10:00\")", "36525"},
            {"isodate2num(\"20000101\")", "36525"},
            {"isodate2num(\"1899-12-31\")", "0"},
            {"date2num(null)", "null"},
            {"num2date(1, \"YYYY\", null)", "null"},
            {"date2num()", "error 30721"},
            {"date(1)", "error 30721"},
        });
    engine.setLocaleName("ar_SA");
    // The digits must be plain when the locale is just the engine's, since scripts calculate with
    // the result, as in + 1. A locale named in the call brings its own digits.
    expectResults(engine,
        {
            {"num2date(45429, \"YYYY-MM-DD\")", "2024-05-18"},
            {"num2date(45429, \"YYYY\") + 1", "2025"},
            {"num2gmtime(1, \"HH:MM\")", "00:00"},
            {"format(\"date{YYYY-MM-DD}\", \"2024-05-18\")", "2024-05-18"},
            {"num2date(45429, \"YYYY\", \"ar_SA\")", "٢٠٢٤"},
        });
    const std::time_t now = std::time(nullptr);
    // 1970-01-01 is day 25568, so the whole days since then are added to it.
    const std::string today = std::to_string(now / 86400 + 25568);
    EXPECT_EQ(runScript(engine, "date()"), today);
}

TEST_F(FormCalcPictures, OfTimes)
{
    // 1:13:13 PM is 47593 seconds, hence 47593001. Offsets wrap around midnight: 10:20:30 at
    // +10:30 is 23:50:30 UTC of the day before, 85830 seconds. The current time has whole seconds,
    // so 1 remains modulo 1000.
    expectResults(engine,
        {
            {"num2gmtime(1, \"HH:MM:SS\")", "00:00:00"},
            {"num2gmtime(0)", ""},
            {"num2gmtime(86400000)", ""},
            {"num2gmtime(86400001, \"HH:MM:SS\")", "00:00:00"},
            {"num2time(3600001)", "1:00:00 AM"},
            {"time2num(\"1:13:13 PM\")", "47593001"},
            {"time2num(\"23:59:59.999\", \"HH:MM:SS.FFF\")", "86400000"},
            {"time2num(\"25:00\", \"HH:MM\")", "0"},
            {"isotime2num(\"T10:20:30Z\")", "37230001"},
            {"isotime2num(\"102030\")", "37230001"},
            {"isotime2num(\"10:20:30+10:30\")", "85830001"},
            {"isotime2num(\"23:00-02:00\")", "3600001"},
            {"isotime2num(\"noon\")", "0"},
            {"time(1)", "error 30721"},
            {"mod(time(), 1000)", "1"},
        });
    setZone("XXX-1"); // an hour east
    expectResults(engine,
        {
            {"time2num(\"01:00:00\", \"HH:MM:SS\")", "1"},
            {"num2time(1, \"HH:MM:SS\")", "01:00:00"},
        });
    // In these zone names a positive offset lies west. In XXX8, 17:00 is 01:00 UTC of the next day
    // and 9:00 is 17:00 UTC; the difference must still be 8 hours, without a jump at UTC's
    // midnight.
    for (const char* zone : {"XXX8", "XXX3:30", "XXX0", "XXX-1", "XXX-5:30", "XXX-10"}) {
        SCOPED_TRACE(zone);
        setZone(zone);
        expectResults(engine,
            {
                {"(time2num(\"17:00\", \"HH:MM\") - time2num(\"9:00 AM\", \"h:MM A\")) / 3600000",
                    "8"},
                {"(isotime2num(\"08:00\") - isotime2num(\"00:30\")) / 3600000", "7.5"},
                {"(isotime2num(\"23:30\") - time2num(\"00:00\", \"HH:MM\")) / 3600000", "23.5"},
                {"time2num(\"06:30\", \"HH:MM\") > 0", "1"},
                {"num2time(time2num(\"00:30\", \"HH:MM\"), \"HH:MM\")", "00:30"},
                {"num2time(time2num(\"23:30\", \"HH:MM\"), \"HH:MM\")", "23:30"},
                {"time() >= time2num(\"00:00\", \"HH:MM\")", "1"},
                {"time() <= time2num(\"23:59:59\", \"HH:MM:SS\")", "1"},
            });
    }
}

TEST_F(FormCalcPictures, FormatAndReadValues)
{
    // One picture can hold alternatives for null and for other values, split by a bar; two
    // pictures without the bar are an error.
    expectResults(engine,
        {
            {"format(\"$z,zz9.99\", 1234.5)", "$1,234.50"},
            {"format(\"\", \"as it is\")", "as it is"},
            {"format(\"null{'none'}|num{9.9}\", null)", "none"},
            {"format(\"null{'none'}|num{9.9}\", 2)", "2.0"},
            {"format(\"date{DD/MM/YY}\", \"2024-05-17\")", "17/05/24"},
            {"format(null, 1)", "null"},
            {"format(\"num{9} text{X}\", 1)", "error 30721"},
            {"parse(\"$z,zz9.99\", \"$1,234.50\")", "1234.5"},
            {"parse(\"\", \"as it is\")", "as it is"},
            {"parse(\"\", null)", "null"},
            {"parse(\"null{'none'}|num{9.9}\", \"none\")", "null"},
            {"parse(null, 1)", "null"},
            {"parse(\"num{9} text{X}\", 1)", "error 30721"},
        });
    engine.setLocaleName("de_DE");
    // The comma and the point in a picture stand for the locale's own separators.
    EXPECT_EQ(runScript(engine, "format(\"z,zz9.99\", 1234.5)"), "1.234,50");
}

}
