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

}
