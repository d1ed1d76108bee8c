/*
 * Runs the host's Check Spelling command on small forms and compares the words at which the dialog
 * stops, the field values afterwards and the alerts. The first fixture works on ordinary widgets,
 * the second on an XFA form with a layout built by hand. Between them the tests cover which fields
 * are offered, how rich text survives a correction, text still being typed, refusals, and scripts
 * that remove fields during the check.
 */
#include "forms/document/xfa_scripts/testing.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/tools/dialogs/spell/xfa_fields.h"
#include "forms/xfa/layout/layout.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/hands.h"
#include "pellumo/view/input.h"
#include "pellumo/view/undo.h"

using namespace pellumo::ui;
using namespace XFATesting;

namespace {

// The alert expected once for each refused correction.
const std::string refused = "The field did not take the corrected text.";

std::string markup(const std::string& content)
{
    return "<body xmlns='http://www.w3.org/1999/xhtml'>" + content + "</body>";
}

std::string flags(std::uint32_t bits)
{
    return " /Ff " + std::to_string(bits) + " ";
}

struct Spelling : XFAScriptTest {
    // The words at which the check stops. Those without a correction are ignored.
    std::string check(const std::map<std::string, std::string>& corrections = {})
    {
        std::string words;
        // Runs for each misspelled word: one missing from the map is ignored, one mapped to
        // "Cancel" ends the check, and the others are changed to the mapped text.
        person().workInDialog = [&] {
            HostTextRecord shown{findControl("miss").text()};
            const std::string word = pellumo::utf8Of(&shown);
            words += (words.empty() ? "" : " ") + word;
            const auto found = corrections.find(word);
            if (found == corrections.end() || found->second == "Cancel") {
                clickItem(found == corrections.end() ? "Ignore" : "Cancel");
            } else {
                setItem("word", found->second);
                clickItem("Change");
            }
            return false;
        };
        chooseCommand("Check Spelling");
        return words;
    }

    // Writes both the markup and the plain value, so a test has to keep the two in step.
    std::string richField(const std::string& name, const std::string& content,
        const std::string& plain, const std::string& entries = "")
    {
        return textField(name,
            flags(flagRichText | flagMultiline) + "/RV (" + markup(content) + ") /V (" + plain + ")"
                + entries);
    }
    std::string comboBox(const std::string& name, std::uint32_t more, const std::string& entries)
    {
        return widget(name, "/FT /Ch" + flags(flagCombo | more) + entries);
    }
    std::string plainOf(const std::string& name)
    {
        return utf8(GetPlainValueText(*find(name), FormString::utf16));
    }
    void typeAtEndOf(const std::string& name, std::u16string_view characters)
    {
        // The click lands near the right edge, beyond the short texts used here, so the characters
        // are added at the end.
        const PageView pageView = PeluView.getPageView(view);
        const DeviceRect rect
            = PeluView.getAnnotRect(pageView, find(name)->getWidget(0)->getAnnot());
        PeluView.drawNow(pageView);
        pellumo::view::click(pageView, rect.right - 5, rect.top + 7);
        pellumo::view::typeText(pageView, characters);
    }
};

// A form of one page, on which all of these fields stand.
struct XFASpelling : Spelling {
    // Each entry gives a field's name, its attributes and its content; the values come from the
    // data.
    void showFields(std::initializer_list<std::array<std::string, 3>> fields, const char* data)
    {
        std::string content;
        for (const auto& [name, attributes, inside] : fields)
            content += "<field name='" + name + "' " + attributes + ">" + inside + "</field>";
        openXFA(content, data);
        // The domain for all fields looks for an XFA entry in the form dictionary, and an empty
        // array is enough for it.
        Cos.putDictEntry(GetAllFields(document, true)->getFormDict(), "XFA"_atom, parse("[]"));
        context->isLoaded = true;
        // Makes IsMirroredXFAForm true, so the form's fields are walked and not widgets.
        context->setAnalysis({.usesZazoFormLayout = true});
        // One page node with all the fields below it stands in the layout as page 0.
        const auto page = makeRef<XFALayoutNodeImpl>(form->at("$"));
        for (const auto& field : fields)
            page->appendChild(*makeRef<XFALayoutNodeImpl>(form->at(field[0])));
        layout().addPage(page);
    }
    XFALayout& layout() { return const_cast<XFALayout&>(context->getLayout()); }
    void TearDown() override
    {
        // The pages were built on nodes of the form, so they are cleared while the form still
        // stands.
        layout().clearPages();
        Spelling::TearDown();
    }
};

}

TEST_F(Spelling, StopsInTheFieldsThatTakeText)
{
    // The second option has an export value and a display text that differ, which shows which of
    // the two is checked.
    const std::string options = "/Opt [(frst) [(exprt) (shwn)]] ";
    showForm({textField("plain", "/V (a kyte)"), textField("empty"),
        textField("password", flags(flagPassword) + "/V (secrt)"),
        textField("unchecked", flags(flagDoNotSpellCheck) + "/V (codde)"),
        textField("locked", flags(flagReadOnly) + "/V (lockd)"), textField("stray", "/V (stry)"),
        richField("blank", "<p/>", ""), richField("rich", "<p>so <b>bolld</b></p>", "so bolld"),
        comboBox("fixed", 0, options + "/V (frst)"),
        comboBox("chosen", flagEdit, options + "/V (exprt) /I [1]"),
        comboBox("typed", flagEdit, options + "/V (typd) /I [7]"),
        widget("list", "/FT /Ch " + options + "/V (frst)")});
    const PDPage page = PDModel.acquirePage(document, 0);
    // A widget that belongs to no field, put in behind the first one: the walk has to pass over
    // it.
    Cos.insertArrayItem(Cos.getDictEntry(PDModel.getPageCosObj(page), "Annots"_atom), 1,
        parse("<</Subtype /Widget /Rect [0 0 9 9]>>"));
    PDModel.releasePage(page);
    // The password, the unchecked and the locked field are left out, as are the list and the combo
    // box without typing. "blank" has markup but no characters. "chosen" gives the display text of
    // index 1, while "typed" has index 7 of two options and falls back to its value.
    EXPECT_EQ(check(), "kyte stry bolld shwn typd");
    // The buffer of a rich field is left behind, and must not outlive the document.
    EXPECT_EQ(check({{"bolld", "Cancel"}}), "kyte stry bolld");
    EXPECT_EQ(check({{"kyte", "kite"}, {"typd", "typed"}}), "kyte stry bolld shwn typd");
    EXPECT_EQ(valueOf("plain") + ", " + valueOf("typed"), "a kite, typed");
    // The words changed in the last run are no longer found; those that were ignored come back.
    EXPECT_EQ(check({{"bolld", "Cancel"}}), "stry bolld");
    EXPECT_TRUE(alerts.empty());
}

// The emoji takes two UTF-16 units, so wrong offsets would damage the words behind it. Cancelling
// at "lsat" keeps the corrections made up to then.
TEST_F(Spelling, RichTextKeepsItsFormattingAndCancelKeepsWhatWasCorrected)
{
    showForm({richField("a", "<p/>", ""), textField("b", "/V (nevr)")});
    find("a")->setValueText(text(markup("<p>😀 teh <b>bolld</b></p><p><i>wrd</i> and lsat</p>")));
    EXPECT_EQ(
        check({{"teh", "that is the"}, {"bolld", "bold"}, {"wrd", "word"}, {"lsat", "Cancel"}}),
        "teh bolld wrd lsat");
    EXPECT_EQ(plainOf("a"), "😀 that is the bold\rword and lsat");
    const std::string styled = "getField('a').richValue.filter(span => span.fontWeight > 400 || "
                               "span.fontStyle == 'italic').map(span => span.text.trim())";
    // The corrected words keep the bold and italic type of the words they replace.
    EXPECT_EQ(run(styled), "bold,word");
    // One step takes back a single word. It is "teh", the first at which the dialog stopped, so
    // that correction was the last to be written.
    chooseCommand("Undo");
    EXPECT_EQ(plainOf("a"), "😀 teh bold\rword and lsat");
}

TEST_F(Spelling, OnlyTheWordChanges)
{
    // The first field has the rich text flag but no markup, so its plain value goes through the
    // buffer. Its "<" and "&", repeated spaces, empty line and trailing space must all come back
    // unchanged.
    showForm({textField("unstyled",
                  flags(flagRichText | flagMultiline) + "/V (a < wrd.  & b   c\\r\\rwrd )"),
        richField("signs", "<p>a <b>sgn</b> b</p>", "a sgn b"),
        comboBox("chosen", flagEdit, "/Opt [(frst) [(exprt) (wrd)]] /V (exprt) /I [1]")});
    // "<I>&" has to arrive as characters, not as markup.
    EXPECT_EQ(check({{"wrd", "word"}, {"sgn", "<I>&"}}), "wrd wrd sgn wrd");
    EXPECT_EQ(plainOf("unstyled"), "a < word.  & b   c\r\rword ");
    EXPECT_EQ(plainOf("signs"), "a <I>& b");
    EXPECT_EQ(check(), ""); // the combo box no longer offers its item
}

TEST_F(Spelling, TheFieldBeingEditedIsCheckedAloneWithWhatWasTyped)
{
    showForm({textField("a", "/V (frst)"), richField("b", "<p/>", ""),
        textField("password", flags(flagPassword))});
    // The typed text is not stored yet when the command is chosen; the check has to store it
    // first. The field "b" has nothing to check at this point.
    typeAtEndOf("a", u" kyte");
    EXPECT_EQ(check({{"kyte", "kite"}}), "frst kyte");
    EXPECT_EQ(valueOf("a"), "frst kite");
    typeAtEndOf("b", u"wrd lsat");
    EXPECT_EQ(check({{"wrd", "word"}}), "wrd lsat");
    EXPECT_EQ(plainOf("b"), "word lsat");
    // A password cannot be checked as the field in use, so the check goes over all fields instead.
    // It finds the words left in "a" and "b" and never stops at "secrt", though the typed value is
    // stored.
    typeAtEndOf("password", u"secrt");
    EXPECT_EQ(check(), "frst lsat");
    EXPECT_EQ(valueOf("password"), "secrt");
}

// Each field refuses for its own reason: two by a script that sets event.rc to false, one because
// it selects a file, and one because it is read-only. All four are still offered to the speller.
TEST_F(Spelling, ACorrectionThatIsRefusedIsReportedAndChangesNothing)
{
    const std::string refusing = actions({{"V", "event.rc = false"}});
    showForm({textField("plain", "/V (kyte) " + refusing),
        richField("rich", "<p>kyte</p>", "kyte", refusing),
        textField("file", flags(flagFileSelect)),
        comboBox("locked", flagEdit | flagReadOnly, "/V (kyte)")});
    {
        // A file field takes a value only while this object exists, hence the block of its own.
        const CTextField::AcceptFile chosen{static_cast<CTextField&>(*find("file"))};
        find("file")->setValueText(text("kyte"));
    }
    EXPECT_EQ(check({{"kyte", "kite"}}), "kyte kyte kyte kyte");
    EXPECT_EQ(alerts, std::vector(4, refused));
    for (const char* name : {"plain", "rich", "file", "locked"})
        EXPECT_EQ(plainOf(name), "kyte") << name;
    // The undo step of a rich text correction is registered only after a successful write, so none
    // may be left here.
    EXPECT_FALSE(pellumo::view::canTakeStep(view, pellumo::view::UndoWay::undo));
}

// Correcting "a" removes "b", whose annotation is already in the list fetched for the page. The
// walk finds no field for it and goes on to "c", so "gne" is never shown.
TEST_F(Spelling, GoesOnWhenACorrectionRemovesFields)
{
    showForm({richField("a", "<p>kyte kyte</p>", "kyte kyte", actions({{"V", "removeField('b')"}})),
        textField("b", "/V (gne)"), textField("c", "/V (lsat)")});
    EXPECT_EQ(check({{"kyte", "kite"}}), "kyte kyte lsat");
}

TEST_F(XFASpelling, ChecksAndCorrectsTheFieldsOfTheForm)
{
    const std::string text = "<ui><textEdit/></ui>";
    const std::string rich = "<ui><textEdit allowRichText='1'/></ui><font typeface='Helvetica'/>";
    // "empty" has no data; "locked", "secret", "list" and "copy" are not to be offered. "combo" is
    // read-only but still offered, so its correction is the one that is refused. "copy" calculates
    // its value from "a".
    showFields(
        {{"a", "", text}, {"empty", "", text}, {"locked", "access='readOnly'", text},
            {"secret", "", "<ui><passwordEdit/></ui>"},
            {"list", "", "<ui><choiceList open='always' textEntry='1'/></ui>"},
            {"combo", "access='readOnly'", "<ui><choiceList textEntry='1'/></ui>"},
            {"rich", "",
                rich + "<value><exData contentType='text/html'>" + markup("<p>so <b>bolld</b></p>")
                    + "</exData></value>"},
            {"unstyled", "", rich},
            {"copy", "access='protected'", text + "<calculate><script>a</script></calculate>"}},
        "<a>a kyte</a><locked>lockd</locked><secret>secrt</secret><list>lst</list>"
        "<combo>typd</combo><unstyled>plian</unstyled>");
    EXPECT_EQ(check({{"kyte", "kite"}, {"typd", "typed"}, {"bolld", "bold"}, {"plian", "plain"}}),
        "kyte typd bolld plian");
    EXPECT_EQ(alerts, std::vector{refused});
    // "copy" has followed "a" without being corrected itself, so the correction has set off the
    // calculation; "combo" keeps its old text.
    EXPECT_EQ(js("[a, copy, combo, rich, unstyled].map(field => field.rawValue).join()"),
        "a kite,a kite,typd,so bold,plain");
    EXPECT_EQ(js("a.value.override"), "1");
    // With nothing that the field says itself.
    EXPECT_THAT(GetXFAFieldSpellValue(&form->at("rich"), true).text.c_str(),
        testing::ContainsRegex("<p>so<.*<span style=\"font-weight:bold\">bold<"));
    // The field already holds this text, and writing it again answers false.
    EXPECT_FALSE(SetXFAFieldSpellValue(context.get(), &form->at("a"), "a kite"_xq, true));
}
