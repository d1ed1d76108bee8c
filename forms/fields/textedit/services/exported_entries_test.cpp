/*
 * Drives the exported table as a separate plug-in would: the fixture shows a form with one field,
 * starts edits over it and collects what the client's procedures hear in a log. The tests type,
 * click and redraw, then compare the log, the text and the rectangles. Several of them end an edit
 * from inside one of its own callbacks to pin down when it really goes away. The last one changes
 * a document's text with no edit on the page.
 */
#include "forms/fields/textedit/testing.h"

#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/services/document_text_editor.h"
#include "forms/fields/textedit/services/hft_edit_client.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_text_services.h"

#include <gmock/gmock.h>

namespace {

using namespace pellumo::view;
using ::testing::ElementsAre;

// Another plug-in that edits the text of an annotation of its own.
class TextServicesTest : public FormFillingTest {
protected:
    void SetUp() override
    {
        Core.getTable("PeluTextServices"_atom, 0x10000);
        // The field is 40 units wide and high; the growing and scrolling tests depend on that
        // size.
        showForm({{"a", "/FT /Btn /Ff 65536 /Rect [60 60 100 100]"}});
        // Procedures are plain function pointers and cannot capture, so each finds the fixture
        // through the client data, which startEdit sets to this.
        procedures.editEnded = [](void* test) { self(test).log.push_back("ended"); };
        // Lets a test run its own code in the middle of a validation, before the change is made.
        procedures.validateChange = [](EditChangeRecord*, void* test) {
            if (self(test).whileValidating)
                self(test).whileValidating();
        };
        procedures.changeDone = [](const EditChangeRecord* change, void* test) {
            self(test).log.push_back(CAS::Text::fromTextHandle(change->change.handle()).utf8());
        };
    }

    // The edit takes over the texts of the local record, so each call builds a new one. The given
    // flags are added to editable.
    PLTSPeluInteractiveContext* startEdit(std::uint32_t flags = 0, std::int16_t rotation = 0)
    {
        TextEditParams params;
        params.rotation = rotation;
        params.zeroDigit = zeroDigit;
        params.annotRect = PDModel.getAnnotRect(widgetOf("a"));
        params.insets = {1 * fixedOne, 2 * fixedOne, 3 * fixedOne, 4 * fixedOne};
        params.flags = TextEditParams::editable | flags;
        params.attrs.fontName = OwnedText{CAS::Text::fromBytes("Helvetica").release()};
        params.attrs.fontSize = 10 * fixedOne;
        auto* edit
            = PeluTextServices.newTextEditCtrl(&params, pageView, widgetOf("a"), &procedures, this);
        // Zero coordinates mean no click, so the caret starts at the end of the text.
        PeluTextServices.activateEditCtrl(edit, 0, 0);
        return edit;
    }

    static TextServicesTest& self(void* test) { return *static_cast<TextServicesTest*>(test); }

    // Procedures start out null, and SetUp fills in three; a test that needs others sets them
    // before it starts an edit.
    EditProcedures procedures{};
    std::function<void()> whileValidating;
    std::vector<std::string> log;
    char32_t zeroDigit = 0;
};

TEST_F(TextServicesTest, AnEditTakesTheClicksInsideItAndEndsWithOneOutside)
{
    auto* edit = startEdit();
    EXPECT_EQ(PeluTextServices.findTextEditCtrl(view), edit);
    EXPECT_FALSE(PeluTextServices.isEditCtrlModified(edit));
    type(u"M");
    const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf("a"));
    // At the left edge the caret lands before the "M", so the next letter gives "xM".
    pellumo::view::click(pageView, rect.left, rect.top + 8); // beside the first line
    type(u"x");
    EXPECT_EQ(edit->getText().utf8(), "xM");
    EXPECT_TRUE(PeluTextServices.isEditCtrlModified(edit));
    pellumo::view::click(pageView, rect.right + 1, rect.top);
    EXPECT_THAT(log, ElementsAre("M", "x", "ended"));
    EXPECT_FALSE(PeluTextServices.isEditingAnnot(view, widgetOf("a")));
}

TEST_F(TextServicesTest, ANewEditEndsTheEarlierOne)
{
    startEdit();
    auto* second = startEdit();
    // Just one end is logged so far: the first edit's, as the second is still active.
    EXPECT_THAT(log, ElementsAre("ended"));
    EXPECT_EQ(FindActiveTextContext(view), second);
    leave();
}

// Validation ends the edit that is being validated. It must still exist afterwards to finish the
// change, so the log shows "ending" first, then the text, and "ended" only once the typing call is
// over.
TEST_F(TextServicesTest, AnEditOutlastsTheValidationInWhichItIsEnded)
{
    whileValidating = [&] {
        ClearTextSelection(view);
        runIdle(); // as under an alert
        log.push_back(IsAnnotInEndingEdit(view, widgetOf("a")) ? "ending" : "gone");
    };
    startEdit();
    type(u"x");
    EXPECT_THAT(log, ElementsAre("ending", "x", "ended"));

    // With no call of the control around the change, the end waits for the host's next idle moment.
    log.clear();
    // Calls the editor directly, bypassing the control, so no surrounding call can complete the
    // end.
    startEdit()->getControl().getEditor().insertChar(U'y');
    EXPECT_THAT(log, ElementsAre("ending", "y"));
    runIdle();
    EXPECT_THAT(log, ElementsAre("ending", "y", "ended"));

    log.clear();
    startEdit()->getControl().getEditor().insertChar(U'z');
    // Closing the document before the idle moment drops the ending edit, and the client hears no
    // "ended" for it.
    closeDoc(view);
    runIdle();
    EXPECT_THAT(log, ElementsAre("ending", "z"));
    EXPECT_EQ(FindEndingTextContext(view), nullptr);
}

TEST_F(TextServicesTest, AnEditOutlastsTheDrawingInWhichItIsEnded)
{
    // Static, because the callback below has no captures and could not reach a local variable
    // otherwise.
    static bool ends;
    procedures.didDraw = [](void*) {
        if (ends)
            ClearTextSelection(PeluView.getActiveViewDoc());
    };
    const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf("a"));
    // Drawing is provoked in two ways: by repainting the page and by clicking the scroll bar
    // beside the field.
    for (const bool byScrollBar : {false, true}) {
        // Kept off while typing, or the first redraw would end the edit before there is text to
        // scroll.
        ends = false;
        startEdit(TextEditParams::multiline | TextEditParams::scrolls);
        // Six lines at size 10 need about 72 units of height, more than the field's 40, so there
        // is something to scroll.
        type(u"1\r2\r3\r4\r5\r6");
        ends = true;
        if (byScrollBar) {
            pellumo::view::click(pageView, rect.right + 7, rect.top + 3);
        } else {
            PeluView.invalidateRect(pageView, nullptr);
            PeluView.drawNow(pageView);
        }
        runIdle();
        EXPECT_EQ(log.back(), "ended") << byScrollBar;
        EXPECT_EQ(FindEndingTextContext(view), nullptr);
    }
}

TEST_F(TextServicesTest, AFailingClientLosesNoTextAndStillHearsOfTheEnd)
{
    // Being generic, this one lambda converts to the pointer types of all three procedures,
    // whatever their parameters.
    constexpr auto fail = [](auto...) { raiseHostError(errBadParameter); };
    procedures.changeDone = fail;
    procedures.selectionChanged = fail;
    procedures.didDraw = fail;
    auto* edit = startEdit();
    type(u"ab");
    // Failing after a change keeps the text, but failing in validation rejects the change, so "c"
    // never arrives.
    whileValidating = fail;
    type(u"c");
    EXPECT_EQ(edit->getText().utf8(), "ab");
    leave();
    // The changeDone that writes to the log was replaced, which leaves only the end in it.
    EXPECT_THAT(log, ElementsAre("ended"));
}

TEST_F(TextServicesTest, TypedDigitsBecomeThoseOfTheField)
{
    // Digits are counted from this zero: 1 becomes U+0661 and 9 becomes U+0669, while the letter
    // stays as typed.
    zeroDigit = U'\u0660';
    auto* edit = startEdit();
    type(u"a19");
    EXPECT_EQ(edit->getText().utf8(), "a\u0661\u0669");
    leave();
}

// Each rotation is paired with the edge that should move; -90 has to act like 270. The other three
// edges must stay where they were.
TEST_F(TextServicesTest, AGrowingFieldGrowsTheWayItsTextRunsAndNeverShrinks)
{
    const FixedRect first = PDModel.getAnnotRect(widgetOf("a"));
    for (const auto& [rotation, edge] : {std::pair{0, &FixedRect::right}, {90, &FixedRect::top},
             {180, &FixedRect::left}, {270, &FixedRect::bottom}, {-90, &FixedRect::bottom}}) {
        auto* edit = startEdit(TextEditParams::autoSize, static_cast<std::int16_t>(rotation));
        // One "M" is about 8.3 units wide at this size and fits into 40, so nothing grows yet.
        type(u"M");
        EXPECT_EQ(PeluTextServices.getEditFieldRect(edit), first) << rotation;
        type(u"MMMMMMM");
        FixedRect grown = PeluTextServices.getEditFieldRect(edit);
        // Eight of them take about 67 units; with the insets that exceeds the field by roughly 31,
        // within the tolerance.
        EXPECT_NEAR(std::abs(grown.*edge - first.*edge), 32 * fixedOne, 3 * fixedOne) << rotation;
        // Deleting a letter leaves the field as it is, while the fitted rectangle shrinks by one
        // "M", about 8 units.
        press(backspaceKey);
        EXPECT_EQ(PeluTextServices.getEditFieldRect(edit), grown);
        EXPECT_NEAR(std::abs(PeluTextServices.getFittedFieldRect(edit).*edge - grown.*edge),
            8 * fixedOne, fixedOne);
        // Undoes the growth of the one edge, so that the comparison covers the other three.
        grown.*edge = first.*edge;
        EXPECT_EQ(grown, first) << rotation;
    }

    // The client may answer with a larger field than was wanted. Here it adds 1 unit on the left
    // and 9 on the right, and these margins must become the insets.
    procedures.adjustBounds = [](const FixedRect* wanted, FixedRect* field, void*) {
        *field
            = {wanted->left - fixedOne, wanted->top, wanted->right + 9 * fixedOne, wanted->bottom};
        return true;
    };
    auto* edit = startEdit(TextEditParams::autoSize);
    type(u"MMMMMMMM");
    EXPECT_EQ(edit->getControl().getInsets(), (FixedRect{fixedOne, 0, 9 * fixedOne, 0}));
    leave();
}

TEST_F(TextServicesTest, AttributesOfRangesAreReadAndWrittenWithinTheText)
{
    constexpr std::uint32_t bold = 5;
    auto* edit = startEdit(TextEditParams::richText);
    type(u"abc");
    TextAttributeValue value;
    value.flag = 1;
    PeluTextServices.setRangeAttribute(edit, 0, 2, bold, &value);
    // Only the first two of three characters are bold, so the whole range has no common value.
    EXPECT_FALSE(PeluTextServices.getRangeAttribute(edit, 0, 3, bold, &value));
    ASSERT_TRUE(PeluTextServices.getRangeAttribute(edit, 1, 2, bold, &value));
    EXPECT_EQ(value.flag, 1);
    EXPECT_NE(PeluTextServices.getStyleFont(edit, 1), PeluTextServices.getStyleFont(edit, 3));
    // The text has 3 characters, so a range up to 9 is refused with an error and not cut short.
    EXPECT_EQ(tryHost([&] { PeluTextServices.setRangeAttributeNoUndo(edit, 0, 9, bold, &value); }),
        errBadParameter);
    EXPECT_EQ(tryHost([] { PeluTextServices.suspendEditRedraw(nullptr); }), errBadParameter);
    leave();
}

TEST_F(TextServicesTest, TellsDirectionsAndMetrics)
{
    // The default is 7, unlike either direction, so a result of 7 proves that no character
    // decided.
    for (const auto& [text, direction] :
        {std::pair{"12 ab", 1}, {"  שלום a", 2}, {"123", 7}, {"", 7}}) {
        CAS::Text host;
        host.setFromUTF8(text);
        EXPECT_EQ(PeluTextServices.getTextDirection(host.handle(), 7), direction) << text;
    }
    Fixed metrics[4] = {};
    PeluTextServices.getPDFontMetrics(
        document, CAS::Text::fromBytes("Helvetica").handle(), 0, 0, 10 * fixedOne, metrics);
    EXPECT_LT(metrics[0], metrics[1]);
    EXPECT_NEAR(metrics[3], 12 * fixedOne, 10);
}

TEST_F(TextServicesTest, ATextOfADocumentIsChangedWithoutLosingItsLook)
{
    const auto editor = CreateDocumentTextEditor(document);
    TextEditAttrs style;
    style.fontName = OwnedText{CAS::Text::fromBytes("Helvetica").release()};
    style.fontSize = 10 * fixedOne;
    style.hasLineMetrics = 1; // as in every field's style: paragraphs then end in a return
    editor->setText(style,
        CAS::Text::fromBytes(
            "<body xmlns=\"http://www.w3.org/1999/xhtml\"><p>a <b>kyte</b></p><p>b</p></body>"));
    // Counting from 0, the "y" of "a kyte" is at 3. The replacement must take on the bold of its
    // surroundings, so that "kite" stays one run in the XML.
    editor->replaceRange(CAS::Text::fromBytes("i"), 3, 4);
    EXPECT_EQ(editor->getText().utf8(), "a kite\rb");
    EXPECT_THAT(editor->getXML().utf8(), testing::ContainsRegex("bold[^>]*>kite<"));
}

}
