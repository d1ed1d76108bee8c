/*
 * Opens small forms made of template and data strings, changes them by typing, by scripts or
 * through the form's nodes, and compares the page with the form. `onPage` asks for the field on
 * the page and `inForm` for its counterpart in the form, so a value that reaches one side alone
 * makes a test fail. Steps within a test build on each other: a button pressed or an answer given
 * earlier decides what later lines expect.
 */
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/testing.h"
#include "forms/fields/kinds/choice/choice_field.h"

using namespace testing;

namespace {

class XFAFields : public StaticXFATest {
protected:
    // The script gives 4 whatever happens, so any other value in such a field was typed.
    // `attributes` go into the calculate element, where `override` says whether a person may
    // replace the result.
    static std::string calculated(const std::string& name, const std::string& attributes)
    {
        return "<field name='" + name + "'><value><integer/></value><calculate " + attributes + ">"
            + script("4") + "</calculate></field>";
    }
};

}

// Subforms without a name are counted with the others, and their fields with those of their
// neighbours.
TEST_F(XFAFields, FieldsOfTheSameNameShowTheirOwnValues)
{
    const std::string unnamed = "<subform><field name='x'/></subform>";
    openXFA("<subform name='part'><field name='x'/></subform>" + unnamed + unnamed,
        "<part><x>1</x></part><x>2</x><x>3</x>");
    ASSERT_TRUE(context);
    // The named part takes index 0, so the unnamed ones are #subform[1] and [2]. Their fields
    // share one count that runs on from x[0] to x[1]. Values joined in this order would read "132"
    // if two neighbours were mixed up.
    EXPECT_EQ(valueOf("form[0].part[0].x[0]") + valueOf("form[0].#subform[1].x[0]")
            + valueOf("form[0].#subform[2].x[1]"),
        "123");
}

TEST_F(XFAFields, APersonMayChangeWhatIsCalculatedOnlyWhereTheFormLetsHim)
{
    openXFA(calculated("free", "override='disabled'") + calculated("asks", "override='warning'")
        + calculated("never", "override='error'") + calculated("silent", "override='ignore'"));
    ASSERT_TRUE(context);
    // The rows run in order on one open form. "asks" comes three times: answer 1 leaves the 4,
    // answer 2 lets the 5 in, and after that 6 is taken without another question.
    for (const auto& [name, answer, expected, questions] :
        std::initializer_list<std::tuple<std::string, int, std::string, std::size_t>>{
            {"free", 1, "5", 0}, {"asks", 1, "4", 1}, {"asks", 2, "5", 1}, {"asks", 1, "6", 0},
            {"never", 1, "4", 1}, {"silent", 1, "4", 0}}) {
        button = answer;
        alerts.clear();
        // Where the 4 is to stay, 9 is typed: typing 4 could not tell a refusal from an accepted
        // entry.
        type(name, expected == "4" ? "9" : expected);
        EXPECT_EQ(onPage(name), expected) << name;
        EXPECT_EQ(inForm(name), expected) << name;
        EXPECT_EQ(alerts.size(), questions) << name;
    }
}

TEST_F(XFAFields, ShowWhatScriptsDoToTheForm)
{
    // The button comes after the fields in the template and changes them all in one click. The
    // item is added before the list is set to its value.
    openXFA("<field name='a'><ui><textEdit/></ui><border><edge/></border><font/></field>"
            "<field name='list'><ui><choiceList/></ui><items><text>x</text></items></field>"
            "<subform name='part'><field name='inner'/></subform>"
        + pushButton("go",
            "a.access = 'readOnly'; a.presence = 'invisible'; a.assist.toolTip.value = 'tip';"
            "a.rawValue = 'set'; list.addItem('y', 'Y'); list.rawValue = 'Y';"
            "part.access = 'protected'; part.presence = 'hidden'")
        + pushButton("back",
            "a.access = 'open'; a.presence = 'visible'; part.access = 'open';"
            "part.presence = 'visible'"));
    ASSERT_TRUE(context);
    press("go");
    const auto isHidden = [&](const char* name) {
        return (field(name).getWidget(0)->getAnnotFlags() & annotHidden) != 0;
    };
    EXPECT_EQ(onPage("a"), "set");
    EXPECT_TRUE(field("a").getFlags() & flagReadOnly);
    EXPECT_TRUE(isHidden("a"));
    // The subform has no field of its own on the page, so what the script sets on it can only be
    // seen in the field inside.
    EXPECT_TRUE(isHidden("part[0].inner"));
    EXPECT_EQ(utf8(field("a").getTooltip(FormString::utf16)), "tip");
    EXPECT_TRUE(field("part[0].inner").getFlags() & flagReadOnly);
    EXPECT_EQ(onPage("list"), "Y");
    // The template gives the list one item, so the second text is the one that the script added.
    EXPECT_EQ(static_cast<CChoiceBasedField&>(field("list")).getListContent().texts.size(), 2U);
    press("back");
    EXPECT_FALSE(field("a").getFlags() & flagReadOnly);
    EXPECT_FALSE(field("part[0].inner").getFlags() & flagReadOnly);
    EXPECT_FALSE(isHidden("a"));
    EXPECT_FALSE(isHidden("part[0].inner"));
    // A field that is shown again must print again too, or it would be seen on the screen and be
    // missing on paper.
    EXPECT_TRUE(field("a").getWidget(0)->getAnnotFlags() & annotPrint);
}

// Pages that stand in the file have room for rows that the data no longer have.
TEST_F(XFAFields, TypingIntoARowThatIsGoneMakesItAgain)
{
    // `min` of 0 lets the button remove all rows, and `max` of 3 leaves room to make each of them
    // again.
    const std::string row
        = "<occur min='0' max='3'/><field name='n'/><field name='twice'><calculate>"
          "<script>n * 2</script></calculate></field>";
    const std::string data = "<row><n>1</n></row>";
    openXFA(
        "<subform name='row'>" + row + "</subform>" + pushButton("clear", "_row.setInstances(0)"),
        data + data + data);
    ASSERT_TRUE(context);
    press("clear");
    EXPECT_EQ(inForm("row[2].n"), "no field");
    type("row[1].n", "4");
    // The 4 as typed, then 4 * 2 = 8 in the form and again on the page, which makes "488".
    EXPECT_EQ(inForm("row[1].n") + inForm("row[1].twice") + onPage("row[1].twice"), "488");
    // Row 1 cannot stand without a row before it, so row 0 is made as well, but empty: its former
    // 1 does not come back. Row 2 isn't needed and stays away.
    EXPECT_EQ(inForm("row[0].n"), "");
    EXPECT_EQ(inForm("row[2].n"), "no field");
}

TEST_F(XFAFields, NothingIsTypedIntoARowThatTheFormDoesNotAllow)
{
    // The page has one row more than the form, as another program may have left it.
    openXFA("<subform name='row'><occur min='0' max='2'/><field name='n'/></subform>"
            + pushButton("clear", "_row.setInstances(0); _row.occur.max = '1'"),
        "<row><n>1</n></row><row><n>2</n></row>");
    ASSERT_TRUE(context);
    press("clear");
    // With the maximum lowered to 1 only row[0] could be made again. The entry is refused with one
    // alert, and the page must not keep a 4 that the form doesn't hold.
    type("row[1].n", "4");
    EXPECT_EQ(inForm("row[1].n"), "no field");
    EXPECT_EQ(onPage("row[1].n"), "");
    EXPECT_EQ(alerts.size(), 1U);
}

TEST_F(XFAFields, ScriptsHearOfEachKeyAndMayTypeAnother)
{
    // The script replaces the typed text before the field takes it, so "a" arrives as "A".
    openXFA("<field name='a'><ui><textEdit/></ui><event activity='change'>"
        + script("xfa.event.change = xfa.event.change.toUpperCase()") + "</event>" + "</field>");
    ASSERT_TRUE(context);
    const PageView pageView = PeluView.getPageView(view);
    ASSERT_TRUE(PeluView.setFocusAnnot(pageView, field("a").getWidget(0)->getAnnot(), nullptr));
    pellumo::view::typeText(pageView, u"abc");
    // Leaving the field ends the typing, so the values are compared only afterwards.
    PeluView.clearFocusAnnot(pageView);
    EXPECT_EQ(onPage("a"), "ABC");
    EXPECT_EQ(inForm("a"), "ABC");
}

TEST_F(XFAFields, LinesOfATypedTextEndInTheDataAsThoseOfAnyXML)
{
    openXFA("<field name='a'><ui><textEdit multiLine='1'/></ui></field>");
    type("a", "one\rtwo\r\nthree");
    // Both "\r" and "\r\n" count as one line end. The form holds "\n", as XML parsers deliver it,
    // while the page keeps "\r".
    EXPECT_EQ(inForm("a"), "one\ntwo\nthree");
    EXPECT_EQ(onPage("a"), "one\rtwo\rthree");
}

TEST_F(XFAFields, ABarcodeIsThatOfTheFileUntilItsValueIsAnother)
{
    openXFA("<field name='code'><ui><barcode type='code3Of9'/></ui></field>"
            "<field name='plain'><ui><textEdit/></ui></field>",
        "<code>ABC</code><plain>ABC</plain>");
    // Each call changes the node for good, so the answers below depend on the order of the calls.
    const auto setAndAsk = [&](const char* name, const char* value) {
        const XFANode node
            = FindXFAFieldNode(context.get(), xqString("form[0]." + std::string(name) + "[0]"));
        SetXFARawValue(*node, xqString(value));
        return context->fields().barcodesAtLoad.hasChanged(*node);
    };
    // Code 39 has capitals only, so "abc" makes the same bars as "ABC".
    EXPECT_FALSE(setAndAsk("code", "abc"));
    EXPECT_TRUE(setAndAsk("code", "ABD"));
    EXPECT_TRUE(setAndAsk("code", "ABC")) << "the picture may be gone";
    // Another value counts only for a barcode, not for a plain text field.
    EXPECT_FALSE(setAndAsk("plain", "other"));
}

TEST_F(XFAFields, ThatTakeNoRichTextShowItPlain)
{
    openXFA("<field name='rich'><ui><textEdit allowRichText='1'/></ui><value><exData "
            "contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'><p>Some "
            "<b>bold</b> text</p></body></exData></value></field>");
    // The markup goes, but the spaces around the bold word stay.
    EXPECT_EQ(onPage("rich"), "Some bold text");
}
