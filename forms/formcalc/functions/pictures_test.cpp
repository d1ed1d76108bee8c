#include "forms/engine/locale/fallback_list.h"
#include "forms/formcalc/testing.h"

#include <cstdlib>
#include <ctime>

namespace {

struct FormCalcPictures : testing::Test {
    FormCalcPictures()
    {
        setZone("UTC0");
        engine.setLocaleName("en_US");
    }
    ~FormCalcPictures() override { setZone("UTC0"); }
    static void setZone(const char* zone)
    {
        setenv("TZ", zone, 1);
        tzset();
    }

    FormCalcEngine engine;
};

TEST_F(FormCalcPictures, OfLocales)
{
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

TEST_F(FormCalcPictures, FormatAndReadValues)
{
    expectResults(engine,
        {
            {"format(\"$z,zz9.99\", 1234.5)", "$1,234.50"},
            {"format(\"\", \"as it is\")", "as it is"},
            {"format(\"null{'none'}|num{9.9}\", null)", "none"},
            {"format(\"null{'none'}|num{9.9}\", 2)", "2.0"},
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
    EXPECT_EQ(runScript(engine, "format(\"z,zz9.99\", 1234.5)"), "1.234,50");
}

}
