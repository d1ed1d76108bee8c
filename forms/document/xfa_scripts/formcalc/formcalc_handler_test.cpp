/*
 * Tests the FormCalc handler on forms without an open document: what scripts reach, where a script
 * goes on after deleting its own node, and how a cancel spreads. The scripts of a test share one
 * form, so each finds what the earlier ones have changed.
 */
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using XFAFormCalc = pellumo::PluginTest;
using testing::HasSubstr;

TEST_F(XFAFormCalc, ReachesTheFormAndItsHost)
{
    const Form form(fieldOf("a") + fieldOf("b") + fieldOf("a"), "<a>1</a><b>2</b><a>4</a>");
    // The order counts: the scripts that need the values 1 and 4 stand before the one that sets
    // each a to null, and the one after it relies on a being null. "243" is made of the length 2,
    // the maximum of 1, 1 and 4, and the count of two nodes and a number, which shows that a list
    // in a variable is spread into its values.
    for (const auto& [script, result] : std::initializer_list<std::pair<const char*, const char*>>{
             {"Sum(a[*])", "5"},
             {"Sum($.resolveNodes(\"a[*]\"))", "5"},
             {"var l = $.resolveNodes(\"a[*]\") Concat(l.length, Max(1, l), Count(l, 1))", "243"},
             {"var s = 0 foreach n in ($.resolveNodes(\"a[*]\")) do s = s + n endfor", "5"},
             {"Count($.resolveNodes(\"nobody[*]\"))", "0"},
             {"var r = Ref(b) r = 7 b", "7"},
             {"var n = xfa.resolveNode(\"form.a[1]\") n.rawValue", "4"},
             {"a[*] = null Concat(a[0].isNull, a[1].isNull)", "11"},
             {"b.caption.value.text.value = a $record.b = null Concat(\"<\", b, \">\")", "<>"},
             {"Exists(nobody)", "0"},
             {"nobody = 1", "\"nobody\" cannot be found"},
             {"xfa.host.documentCountInBatch()", "1"},
             {"xfa.host.title", "title"},
             {"xfa.host.resetData(\"a\")", "resetData"},
         })
        EXPECT_THAT(form.run(script), HasSubstr(result)) << script;
    EXPECT_TRUE(form.at("$").evaluateScript("", {}).isEmpty());
    try {
        form.xfa->getScriptHandler("formcalc")->checkSyntax("1\nif (");
        ADD_FAILURE();
    } catch (const XFAScriptHandler::scriptException& error) {
        EXPECT_EQ(error.line, 2);
    }
}

TEST_F(XFAFormCalc, AScriptGoesOnWhereTheNodeStoodThatItHasDeleted)
{
    // The first script removes its own row, so Row.a is now 2 and Note becomes "2form". In the
    // second the removal is done by the click event, a nested script, yet the place of the
    // enclosing one moves as well: one row is left, and $ is the node above it, which adds
    // "1form".
    const Form form(rowsOf(fieldOf("a", on("click", "_Row.removeInstance(0)"))) + fieldOf("Note"),
        "<Row><a>1</a></Row><Row><a>2</a></Row><Row><a>3</a></Row>");
    for (const char* script : {"_Row.removeInstance(0) Note = Concat(Note, Row.a, xfa.form.name)",
             "a.execEvent(\"click\") Note = Concat(Note, _Row.count, $.name)"})
        EXPECT_FALSE(form.at("Row[0].a").evaluateScript(script, {}).isError());
    EXPECT_EQ(form.value("Note"), "2form1form");
}

TEST_F(XFAFormCalc, ACancelEndsTheEnclosingScriptsToo)
{
    struct Cancelling : XFAFormCalcScriptHandler {
        using XFAFormCalcScriptHandler::XFAFormCalcScriptHandler;
        int asked = 0;
        // Says yes a single time, at the 50th question. The enclosing script can therefore end
        // only because the parser remembers the cancel.
        bool checkCancel() override { return ++asked == 50; }
        // Without this, a clone would be a plain XFAFormCalcScriptHandler, whose checkCancel
        // always says false.
        std::unique_ptr<XFAScriptHandler> clone() const override
        {
            return std::make_unique<Cancelling>(getAppModel());
        }
    };
    const Form form(fieldOf("a", on("click", "while (1) do 1 endwhile")));
    form.xfa->addScriptHandler(Cancelling(*form.xfa));
    const XFAScriptValue result
        = form.at("$").evaluateScript("while (1) do a.execEvent(\"click\") endwhile", {});
    ASSERT_TRUE(result.isError());
    EXPECT_EQ(result.getError().getFirstMessageId(), XFAError::cancelled);
    // The outermost run has cleared the cancel, so the next script works again.
    EXPECT_EQ(form.run("2"), "2");

    // Nor does it start again, as a calculation does that has failed.
    Form endless(Form::packetsOf(fieldOf(
        "a", calculation("xfa.host.messageBox(\"run\") for i = 1 upto 1000000 do i endfor"))));
    endless.xfa->addScriptHandler(Cancelling(*endless.xfa));
    endless.open();
    EXPECT_EQ(endless.takeLog().size(), 1);
    EXPECT_EQ(endless.value("a"), "null");
}
