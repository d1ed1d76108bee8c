/*
 * Parses small PDF objects that hold actions and asks ScriptEffects about one field in each case.
 * The key /All means nothing to the code: the walk reaches actions under whatever key they have.
 * Several cases differ from another in one point only, to show both that a rule holds and that it
 * doesn't reach too far.
 */
#include "pellumo/cos/testing.h"
#include "pellumo/security/script_effects.h"

namespace pellumo::security {
namespace {

struct ScriptEffectsTest : cos::CosTest { };

TEST_F(ScriptEffectsTest, KnowTheirFields)
{
    // Hiding "costs" hides costs.total, but "a.b" isn't the group of a.total, and "row" + i may
    // well be row7. Where fade is a function, its call names total, so total may be hidden. The
    // function add beside it only reads net and calls nothing that hides, so net isn't.
    for (const auto& [actions, field, hides] :
        std::initializer_list<std::tuple<std::string, const char*, bool>>{
            {R"(<< /S /JavaScript /JS (getField("b").value = getField("total").value) >>)", "total",
                false},
            {R"(<< /S /JavaScript /JS (getField("total").hidden = true) >>)", "total", true},
            {R"(<< /S /JavaScript /JS (getField("row" + i).display = 1) >>)", "row7", true},
            {R"(<< /S /JavaScript /JS (getField("row.7").display = 1) >>)", "row.7", true},
            {R"(<< /S /JavaScript /JS (getField("subtotal").display = 1) >>)", "total", false},
            {R"(<< /S /JavaScript /JS (getField("costs").display = 1) >>)", "costs.total", true},
            {R"(<< /S /JavaScript /JS (getField("a.b").display = 1) >>)", "a.total", false},
            {R"(<< /S /JavaScript /JS (getField(getNthFieldName(i)).hidden = true) >>)", "total",
                true},
            {R"(<< /S /JavaScript /JS (a.presence = this.rawValue ? "visible" : "hidden") >>)",
                "total", false},
            {R"(<< /S /JavaScript /JS (this.presence = "hidden") >>)", "total", true},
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
        EXPECT_EQ(
            ScriptEffects{parse("<< /All [ " + actions + " ] >>")}.may(Effect::hides, field), hides)
            << actions << field;
}

TEST_F(ScriptEffectsTest, FillInWhatTheySet)
{
    // The action is the root object itself here, so no field owns it. The first two scripts read
    // or compare price and set only event.value. Setting readonly to anything but a plain true
    // counts as filling in, because it may unlock the field.
    for (const auto& [script, fillsIn] : std::initializer_list<std::pair<std::string, bool>>{
             {R"(event.value = 2 * getField("price").value)", false},
             {R"(if (getField("price").value == 2) event.value = 1)", false},
             {R"(getField("price").value = 2)", true},
             {R"(getField("price").value += 2)", true},
             {R"(getField("price").readonly = true)", false},
             {R"(getField("price").readonly = event.value == "Off")", true},
         })
        EXPECT_EQ(ScriptEffects{parse("<< /S /JavaScript /JS (" + script + ") >>")}.may(
                      Effect::fillsIn, "price"),
            fillsIn)
            << script;
}

TEST_F(ScriptEffectsTest, KnowWhoseScriptsFillIn)
{
    // The call doesn't mention price; it is found through the function's name, "set".
    const std::string price = R"(<< /S /JavaScript /JS (getField("price").value = 950) >>)",
                      function = R"(<< /S /JavaScript /JS (function set(value) {
                          getField("price").value = value }) >>)",
                      call = "<< /S /JavaScript /JS (set(950)) >>";
    const auto choice
        = [](const std::string& action) { return "<< /T (choice) /AA << /V " + action + " >> >>"; };
    // The owner is the field choice, also when the script comes by way of /Next. One more script
    // without an owner, or a date, gives nullopt. A script that only reads price gives an empty
    // set, since nothing fills the field in.
    for (const auto& [actions, fields] :
        std::initializer_list<std::pair<std::string, std::optional<std::set<std::string>>>>{
            {choice(price), {{"choice"}}},
            {choice("<< /S /Named /Next " + price + " >>"), {{"choice"}}},
            {function + choice(call), {{"choice"}}},
            {choice(price) + price, std::nullopt}, // when the form is opened
            {function + call, std::nullopt},
            {choice(R"(<< /S /JavaScript /JS (getField("price").value = new Date()) >>)"),
                std::nullopt},
            {choice(R"(<< /S /JavaScript /JS (event.value = getField("price").value) >>)"),
                std::set<std::string>{}},
        })
        EXPECT_EQ(
            ScriptEffects{parse("<< /All [ " + actions + " ] >>")}.fieldsFilling("price"), fields)
            << actions;
}

}
}
