/*
 * Parses small dictionaries with actions and asks HidingScripts whether these may hide a certain
 * field. Each row has the actions, the field and the expected answer; the actions go into an array
 * under a key of no meaning, so they must be found wherever they stand.
 */
#include "pellumo/cos/testing.h"
#include "pellumo/security/hiding_scripts.h"

namespace pellumo::security {
namespace {

struct HidingScriptsTest : cos::CosTest { };

TEST_F(HidingScriptsTest, KnowTheirFields)
{
    // The beginning of a name that a script puts together is enough, so "row" + i reaches row7,
    // and a parent such as costs takes costs.total along. A name that can't be known reaches every
    // field, but event.target only the one that has the action. In the rows with fade, hiding in
    // one function must not make a field suspect that only another function reads.
    for (const auto& [actions, field, hides] :
        std::initializer_list<std::tuple<std::string, const char*, bool>>{
            {R"(<< /S /JavaScript /JS (getField("b").value = getField("total").value) >>)", "total",
                false},
            {R"(<< /S /JavaScript /JS (getField("total").hidden = true) >>)", "total", true},
            {R"(<< /S /JavaScript /JS (getField("row" + i).display = 1) >>)", "row7", true},
            {R"(<< /S /JavaScript /JS (getField("costs").display = 1) >>)", "costs.total", true},
            {R"(<< /S /JavaScript /JS (getField("a.b").display = 1) >>)", "a.total", false},
            {R"(<< /S /JavaScript /JS (getField(getNthFieldName(i)).hidden = true) >>)", "total",
                true},
            {R"(<< /S /Hide /T [ (a) (total) ] >>)", "total", true},
            {R"(<< /T (total) /AA << /V << /S /JavaScript /JS (event.target.hidden = !event.value) >> >> >>)",
                "total", true},
            {R"(<< /T (other) /AA << /V << /S /JavaScript /JS (event.target.hidden = !event.value) >> >> >>)",
                "total", false},
            // By another script's function.
            {R"(<< /S /JavaScript /JS (function fade(name) { getField(name).hidden = true }
                    function add() { return getField("net").value }) >> << /S /JavaScript /JS (fade("total")) >>)",
                "total", true},
            {R"(<< /S /JavaScript /JS (function fade(name) { getField(name).hidden = true }
                    function add() { return getField("net").value }) >> << /S /JavaScript /JS (fade("total")) >>)",
                "net", false},
            {R"(<< /S /JavaScript /JS (const fade = name => getField(name).hidden = true) >>
                << /S /JavaScript /JS (fade("total")) >>)",
                "total", true},
        })
        EXPECT_EQ(HidingScripts{parse("<< /All [ " + actions + " ] >>")}.mayHide(field), hides)
            << actions << field;
}

}
}
