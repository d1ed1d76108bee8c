/*
 * Checks what scripts see in their events and what becomes of what they write there. The tests
 * build a small form with showForm, set it going by a keystroke, a commit or a plain script, and
 * read the record, the field values and the console afterwards. `commit` goes the whole way of
 * setting a value, while `pressKey` sends a single notification and hands back the record.
 */
#include "forms/document/scripts/testing.h"

#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/values/cab.h"
#include "pellumo/script/registrations.h"

#include <gmock/gmock.h>

namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

class FieldEventsTest : public FormScriptTest {
protected:
    bool commit(const std::string& name, const std::string& value)
    {
        return find(name)->setValueText(text(value));
    }
    // The listeners write into this local record, so what is returned shows the script's verdict
    // and its changes beside the fixed value `abc`.
    FormsNotificationRecord pressKey(const std::string& name, const std::string& change, int start)
    {
        FormsNotificationRecord record;
        record.document = document;
        record.field = find(name);
        record.value = text("abc");
        record.change = text(change);
        record.selectionStart = start;
        record.selectionEnd = 2;
        BroadcastFormsNotification(FormsNotification::FieldValidateChange, record);
        return record;
    }
};

TEST_F(FieldEventsTest, KeystrokeScriptsSeeAndChangeWhatIsTyped)
{
    const std::string look = "seen = [event.targetName, event.target.name, event.value, "
                             "event.changeEx, event.selStart, event.keyDown, event.willCommit];";
    showForm({textField("a",
                  actions({{"K",
                      look
                          + "kept = event; event.value = 'ignored';"
                            "event.selStart = 0.9; event.change += '!';"
                            "event.rc = event.change != 'x!'"}})),
        widget("list", "/FT /Ch /Opt [[(e) (shown)]] " + actions({{"K", look}}))});
    // The change `日` becomes `日!`, the write to `event.value` has no effect while typing goes on,
    // and 0.9 is cut to 0. `result` is the opposite of `event.rc`: false means accepted.
    const FormsNotificationRecord record = pressKey("a", "日", 1);
    EXPECT_EQ(run("seen"), "a,a,abc,,1,false,false");
    EXPECT_EQ(utf8(record.change) + utf8(record.value), "日!abc");
    EXPECT_TRUE(record.changed && !record.result && record.selectionStart == 0);
    EXPECT_TRUE(pressKey("a", "x", 1).result);
    // The event is over and its strings are no longer lent: they read as empty and the selection
    // as -1. Writing `change` is passed over in silence, writing `value` raises an error.
    EXPECT_EQ(run("kept.change = 'late'; [kept.value, kept.change, kept.selStart]"), ",,-1");
    EXPECT_EQ(errorOf("kept.value = 'late'"), 7);

    // This start shares a bit with the mark for a pick from the list, so it goes into the flags
    // and not into a position. The selection then reads -1, and `changeEx` holds the export value
    // `e`.
    EXPECT_EQ(pressKey("list", "shown", 0x10000000).selectionEnd, -1);
    EXPECT_EQ(run("seen"), "list,list,abc,e,-1,true,false");
    EXPECT_THAT(console, ElementsAre());
}

TEST_F(FieldEventsTest, ACommitPassesKeystrokeAndValidate)
{
    showForm({textField("a",
                  actions({{"K", "event.rc = event.value != 'k'; event.value = event.value.trim()"},
                      {"V",
                          "validated = event.value; event.rc = event.value != 'v'; "
                          "if (event.value == 'own') event.target.value = 5; "
                          "if (event.value == 'gone') getField('helper').value = 'go'"},
                      {"F", "event.value = '<' + event.value + '>'; event.rc = false"}})),
        textField("helper", actions({{"V", "removeField('a')"}}))});
    // Keystroke trims ` one ` to `one`, Validate sees that, and Format shows `<one>`. The false rc
    // of Format counts for nothing.
    EXPECT_TRUE(commit("a", " one "));
    EXPECT_EQ(valueOf("a"), "one") << "what Keystroke wrote holds although Validate wrote nothing";
    EXPECT_EQ(utf8(find("a")->getDisplayValue({})), "<one>");
    // `v` passes Keystroke and falls at Validate. `k` falls at Keystroke, so Validate does not run
    // and `validated` keeps `v`.
    EXPECT_FALSE(commit("a", "v"));
    EXPECT_FALSE(commit("a", "k"));
    EXPECT_EQ(run("validated"), "v");
    // Setting the field whose Validate script is running throws, but rc was already true by then.
    EXPECT_TRUE(commit("a", "own")) << "a script that throws leaves rc as it stands";
    EXPECT_EQ(valueOf("a"), "own");
    EXPECT_THAT(console, ElementsAre(HasSubstr("a, Validate: ")));

    FormString typed = text(" x");
    // The scripts run without a field too. `typed` is lent, so the caller finds the addition in
    // it; its `true` shows that a trial silences errors.
    FieldScripts scripts = LoadFieldScripts(find("a"));
    EXPECT_FALSE(RunFieldCommitValidate(text("v"), scripts, "V"_atom, nullptr));
    scripts.keystroke = CAS::Text::fromBytes("event.change += event.silenceErrors");
    EXPECT_TRUE(RunFieldKeystrokeValidate(typed, scripts, "K"_atom, nullptr, 0, 0));
    EXPECT_EQ(utf8(typed), " xtrue");

    // Validate of `a` writes to `helper`, whose own Validate deletes `a` in the midst of its
    // commit, which must then fail.
    EXPECT_FALSE(commit("a", "gone"));
    EXPECT_FALSE(find("a"));
}

TEST_F(FieldEventsTest, CalculationsRunOnceInTheirOrder)
{
    // `missing` names no field and adds nothing to the sum. `sum` also writes to `other`, which
    // must not start the calculations a second time.
    showForm({textField("in.a", "/V (0.1)"), textField("in.b"), textField("other"),
        textField("sum",
            actions({{"C",
                "++global.runs; getField('other').value = event.source && event.source.name;"
                "AFSimple_Calculate('SUM', 'in, missing')"}})),
        textField("twice",
            actions({{"C", "const sum = getField('sum').value; event.value = 2 * sum"},
                {"V", "event.rc = event.value < 10"}}))});
    run("global.runs = 0");
    commit("in.b", "0.2");
    EXPECT_EQ(valueOf("sum") + " " + valueOf("twice") + " " + valueOf("other"), "0.3 0.6 in.b");
    // 9.9 and 0.1 give 10, but `twice` refuses 20 in its Validate script and keeps 0.6. Two
    // commits make two runs.
    commit("in.b", "9.9");
    EXPECT_EQ(valueOf("sum") + " " + valueOf("twice") + " " + run("global.runs"), "10 0.6 2");

    // With calculation off the sum stays at 10; switching it on again calculates at once, from 1
    // and 0.1.
    ToggleAppCalculation();
    commit("in.b", "1");
    EXPECT_EQ(valueOf("sum"), "10");
    ToggleAppCalculation();
    EXPECT_EQ(valueOf("sum"), "1.1");

    // The cabinet takes the place of a source field: `event.source.name` reads its `name` entry.
    CAS::Cab cause = CAS::Cab::create();
    cause.putString("name", "from a plug-in");
    RunCalculationsWithCab(document, cause.handle());
    EXPECT_EQ(valueOf("other"), "from a plug-in");

    run("calculate = false");
    ReleaseCalcOrder(document);
    EXPECT_EQ(run("calculate"), "false");
    EXPECT_THAT(console, ElementsAre());
}

TEST_F(FieldEventsTest, TotalsReadAmountsAsTheirFieldsShowThem)
{
    const auto amount = [&](const char* name, const char* value, const char* format) {
        return textField(name, std::string{"/V ("} + value + ") " + actions({{"F", format}}));
    };
    // Similar digits mean different amounts: read by their formats, these are 1234.56, 1234.5,
    // 1234 and 1.234. With the 1 in `e` the total is 3705.294.
    showForm({amount("a", "1,234.56", "AFNumber_Format(2, 0, 0, 0, \"\", true);"),
        amount("b", "1.234,5", "AFNumber_Format(2, 2, 0, 0, \"\", true);"),
        amount("c", "kr 1,234", "AFNumber_Format(2, 0, 0, 0, \"kr \", true);"),
        amount("d", "1,234", "AFNumber_Format(2, 3, 0, 0, \"\", true);"), textField("e"),
        textField(
            "total", actions({{"C", "AFSimple_Calculate('SUM', ['a', 'b', 'c', 'd', 'e'])"}}))});
    run("getField('e').value = 1");
    EXPECT_EQ(run("getField('total').value"), "3705.294");
    EXPECT_EQ(run("calculateNow(); getField('a').valueAsString"), "1,234.56");
}

TEST_F(FieldEventsTest, CalculationsMayDeleteFieldsButNotSetTheirCause)
{
    // `a` may not set `cause`, which leaves one message. `b` sets off the deletion of itself, `c`
    // and `cause`; the run must step over `c`, still reach `d`, and go on giving a source object.
    showForm({textField("cause"),
        textField("a", actions({{"C", "getField('cause').value = 'no'"}})),
        textField("b", actions({{"C", "event.value = 1; getField('helper').value = 'go'"}})),
        textField("helper", actions({{"V", "['b', 'c', 'cause'].forEach(n => removeField(n))"}})),
        textField("c", actions({{"C", "event.value = 2"}})),
        textField("d", actions({{"C", "event.value = typeof event.source"}}))});
    commit("cause", "go");
    EXPECT_EQ(valueOf("d"), "object");
    EXPECT_THAT(console, ElementsAre(HasSubstr("a, Calculate: ")));
}

TEST_F(FieldEventsTest, RichValuesAreCalculated)
{
    showForm({textField("a"),
        textField("rich",
            "/Ff 33554432 "
                + actions({{"C",
                    "event.richValue = [{text: 'bold ' + getField('a').value, fontWeight: "
                    "700}]"}}))});
    commit("a", "x");
    EXPECT_EQ(run("s = getField('rich').richValue[0]; [s.text, s.fontWeight]"), "bold x,700");
}

TEST_F(FieldEventsTest, OtherPluginsRunScriptsInEvents)
{
    showForm({});
    char* out = nullptr;
    EXPECT_TRUE(ExecuteDocScript(document, "event.value = event.type", &out, false));
    EXPECT_STREQ(out, "External");
    PeluSupport.freeMemory(out);
    EXPECT_FALSE(ExecuteDocScript(document, "event.value = 1; event.rc = false", &out, true));
    EXPECT_FALSE(out);
    // rc is untouched here; the internal call fails because the script did not run to its end.
    EXPECT_FALSE(ExecuteInternalScript(document, "throw 1", nullptr));
    EXPECT_TRUE(ExecuteInternalScript(document, "event.value = '\\u65E5'", &out));
    // A byte order mark, the character with its high byte first, and two zero bytes as the end.
    EXPECT_EQ(std::string(out, 6), std::string("\xFE\xFF\x65\xE5\0\0", 6));
    PeluSupport.freeMemory(out);
}

TEST_F(FieldEventsTest, HandWrittenScriptsAreListedAndStored)
{
    using namespace pellumo::script;
    // The field's name holds a colon and looks like a part of a script name. The Format script and
    // the call in `price` both contain a quote, a backslash, a quote and a comma; the first must
    // stay as it is, while in the second the backslash becomes a yen sign.
    showForm({textField("DateFormat:Annot1",
                  "/A <</S /JavaScript /JS (1) /Next " + scriptAction("2") + ">> "
                      + actions({{"F", "a.join(\"\\\",\\\"\")"}, {"V", "AFRange_Validate(1, 1)"}})),
        textField("price", actions({{"K", "AFNumber_Keystroke(0, 0, 0, 0, \"\\\", true)"}}))});
    const std::string prefix = "PeluForm:DateFormat:Annot1:";
    std::vector<std::string> names;
    for (const NamedScript& script : listScripts(document))
        names.push_back(script.name.substr(prefix.size()));
    EXPECT_THAT(names, ElementsAre("Annot1:MouseUp:Action1", "Annot1:MouseUp:Action2", "Format"));
    const auto scriptAt
        = [&](int i) { return GetJavaScriptText(listScripts(document)[i].action).utf8(); };
    EXPECT_EQ(scriptAt(2), "a.join(\"\\\",\\\"\")");
    EXPECT_THAT(LoadFieldScripts(find("price")).keystroke.utf8(), HasSubstr("\"¥\","));

    EXPECT_TRUE(storeScript(document, prefix + names[1], "'日'"));
    EXPECT_TRUE(storeScript(document, prefix + names[2], "3"));
    EXPECT_EQ(scriptAt(0) + scriptAt(1) + scriptAt(2), "1'日'3");
    // Nothing may be stored under widget number 0, a widget that the field lacks, a missing field
    // or a foreign prefix.
    for (const std::string& name :
        {prefix + "Annot0:MouseUp:Action1", prefix + "Annot2:OnBlur:Action1",
            std::string{"PeluForm:gone:Format"}, std::string{"Other:price:Format"}})
        EXPECT_FALSE(storeScript(document, name, "4")) << name;
    EXPECT_EQ(lookUpString("FormsString", "IDS_THOUSANDS_SEPARATOR"), ",");
}

TEST_F(FieldEventsTest, WrappersThrowWhatScriptsDo)
{
    showForm({});
    run("o = {get bad() { throw 1 }, fail() { throw 'mine' }, type: () => event.type}");
    const CES::Val object = CES::GetDocObject(document).prop("o").get();
    const auto thrownBy = [](auto work) {
        try {
            work();
        } catch (const CES::Val& thrown) {
            return thrown.handle() ? thrown.toStdString() : "no handle";
        }
        return std::string{"nothing"};
    };
    // An exception from a called function arrives as it was thrown, one from a getter as the
    // wrapper's own message.
    EXPECT_EQ(thrownBy([&] { object.prop("fail").call0(CES::CallMode::asExternalEvent); }), "mine");
    EXPECT_EQ(thrownBy([&] { object.prop("bad").get(); }), "InternalError: C++ wrappers failure.");
    EXPECT_EQ(thrownBy([&] { CES::GetDocObject(nullptr); }), "no handle");
    EXPECT_FALSE(object.prop("bad").exists() || object.prop("missing").exists());
    EXPECT_EQ(object.prop("type").call0(CES::CallMode::asExternalEvent).toStdString(), "External");
    EXPECT_FALSE(IsDocPropertyTrue(document, "noautocomplete"));
    run("noautocomplete = true");
    EXPECT_TRUE(IsDocPropertyTrue(document, "noautocomplete"));
}

}
