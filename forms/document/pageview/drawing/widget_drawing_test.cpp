/*
 * Tests how widgets are drawn on screen and which looks they get for paper. The fixtures add
 * widgets from PDF entries, show the form, send pointer input or have the page drawn, and then
 * read the recorded drawing calls or the appearance streams. Old looks carry words of their own,
 * so that a kept look can be told from a new one. Entries have to be complete before the form is
 * shown or its looks are made, and preferences, tools and table routines that a test changes are
 * put back.
 */
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/testing.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/testing.h"

#include "forms/fields/above/page_view.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/ui/document_windows.h"

#include <gmock/gmock.h>

namespace {

namespace view = pellumo::view;
using pellumo::graphics::DrawCall;
using pellumo::graphics::DrawKind;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using view::InputEvent;

constexpr const char* pushButton = "/FT /Btn /Ff 65536";

// The colour is stored as its plain bytes, and release hands the values over to the preference
// table. They outlast the test, so whoever sets a colour has to reset it.
void setColor(const char* preference, const ColorSpec& color)
{
    CAS::Cab values = CAS::Cab::create();
    values.putBinary("Data", &color, sizeof color);
    PeluViewUserInterface.setPrefTable("FormsPrefs", preference, values.release());
}

struct WidgetDrawingTest : WidgetHandlerTest {
    std::vector<DrawCall> drawn(DrawKind kind)
    {
        // The calls of earlier drawings are still in the list, oldest first, so a test looks from
        // the end or remembers how many there were.
        std::vector<DrawCall> calls = view::drawnOn(pageView);
        std::erase_if(calls, [&](const DrawCall& call) { return call.kind != kind; });
        return calls;
    }

    // An appearance that holds its own key.
    void addLook(const std::string& name, Atom key)
    {
        const CosObj widget = PDModel.getAnnotCosObj(widgets[name]);
        // The AP dictionary is made only when it is lacking, so looks for several keys can be
        // added one after another.
        Cos.putDictEntry(GetOrCreateDictEntry(widget, "AP"_atom), key,
            MakeCosStringOrStream(PDModel.getCosDoc(document), pellumo::atomName(key), 0));
    }
    std::string lookDrawnLast()
    {
        const auto calls = drawn(DrawKind::appearance);
        // Empty if no appearance was drawn at all, since an empty list has no last call to read.
        return calls.empty() ? "" : ReadStreamData(calls.back().object);
    }

    void moveTo(DevicePoint point)
    {
        view::postInput(pageView, {InputEvent::move, point.x, point.y});
        // Posting only queues the event; it has to be run before a test can see what it did.
        view::runInput();
    }

    // The first point is the press, the last the release, and those between are moves: four points
    // give a press, two moves and a release. At least two are needed, as a single one would stay
    // pressed.
    void follow(std::initializer_list<DevicePoint> way)
    {
        const auto kindAt = [&](const DevicePoint* point) {
            // Points are told apart by their address in the list, so the loop below must go
            // through them by reference and not by copy.
            return point == way.begin()  ? InputEvent::press
                : point + 1 == way.end() ? InputEvent::release
                                         : InputEvent::move;
        };
        for (const DevicePoint& point : way)
            view::postInput(pageView, {kindAt(&point), point.x, point.y});
        view::runInput();
    }
};

TEST_F(WidgetDrawingTest, ThePressedLookFollowsThePointer)
{
    add("button", pushButton);
    showForm();
    const DevicePoint inside = centreOf("button"), outside{190, 190};
    // The routine in the table can't capture anything, so the count is static. It is set to 0
    // apart from its definition, as it would keep its value if the test ran again.
    static int inversions;
    inversions = 0;
    TableRoutine& invert = PeluViewTable::routines[PeluView.invertRect.number];
    // The original routine is put back however the test ends, since the table is shared with the
    // tests that follow.
    const AtEnd restore([&, own = invert] { invert = own; });
    invert
        = reinterpret_cast<TableRoutine>(+[](PageView, const DeviceRect&, bool) { ++inversions; });
    // The press inverts, leaving takes it back, returning inverts again and the release takes that
    // back, which makes four.
    follow({inside, outside, inside, inside});
    EXPECT_EQ(inversions, 4);
    EXPECT_EQ(takeLog().back(), "button.U");
    // The press and the leaving add two, which makes six. The release outside adds none, and no
    // "button.U" follows.
    follow({inside, outside, outside});
    EXPECT_EQ(inversions, 6);
    EXPECT_EQ(takeLog().back(), "button.D") << "released elsewhere";
}

TEST_F(WidgetDrawingTest, FieldsThatTheirFormLeavesToTheViewerAreDrawn)
{
    add("button", "/FT /Btn /Ff 65536 /MK <</CA (Go)>> /DA (/Helv 12 Tf 0 g)");
    add("text", "/FT /Tx /V (typed elsewhere) /DA (/Helv 12 Tf 0 g)");
    add("red", "/FT /Btn /Ff 65536 /MK <</BG [1 0 0]>> /DA (/Helv 12 Tf 0 g)");
    showForm();
    const auto draw = [&] {
        // The flag is cleared first, so that the check after drawing tells about the drawing
        // alone.
        PDModel.clearDocFlags(document, docModified);
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
    };
    draw();
    // The button "red" was added last and has no caption. That the text's look is still the last
    // one drawn shows that "red" gets none as long as the form doesn't ask for it.
    EXPECT_THAT(lookDrawnLast(), ::testing::HasSubstr("(typed elsewhere) Tj")) << "without a word";
    EXPECT_TRUE(Cos.dictHasKey(PDModel.getAnnotCosObj(widgets["button"]), "AP"_atom));
    // Now the form asks for new looks, and "red" gets one too: its background [1 0 0] comes out as
    // "1 0 0 rg".
    Cos.putDictEntry(
        GetAllFields(document, true)->getFormDict(), "NeedAppearances"_atom, parse("true"));
    draw();
    EXPECT_THAT(lookDrawnLast(), ::testing::HasSubstr("1 0 0 rg"));
}

TEST_F(WidgetDrawingTest, AWidgetThatHasLostItsFieldShowsItsAppearance)
{
    add("lost", "/FT /Tx");
    addLook("lost", "N"_atom);
    // Without a name and a type the dictionary is a mere widget. Both go before the form is shown,
    // so that no field is found for it and its own N has to be drawn.
    for (const Atom key : {"T"_atom, "FT"_atom})
        Cos.removeDictEntry(PDModel.getAnnotCosObj(widgets["lost"]), key);
    showForm();
    PeluView.invalidateRect(pageView, nullptr);
    PeluView.drawNow(pageView);
    EXPECT_EQ(lookDrawnLast(), "N");
}

struct ChoiceDrawingTest : WidgetDrawingTest {
    // Gives a combo box a look that says "came", whatever its value is, and returns the look that
    // was drawn last.
    std::string lookOfChoice(const std::string& value, const std::string& name)
    {
        add("choice", "/FT /Ch /Ff 131072 /DA (/Helv 12 Tf 0 g) /V (" + value + ")");
        const CosObj choice = PDModel.getAnnotCosObj(widgets["choice"]);
        // Only the entry is renamed; the test still finds the widget as "choice". So its field can
        // get the name of another one.
        Cos.putDictEntry(choice, "T"_atom, parse("(" + name + ")"));
        const CosObj look = MakeCosStringOrStream(
            PDModel.getCosDoc(document), "/Tx BMC BT /Helv 12 Tf (came) Tj ET EMC", 0);
        // The look names its font, which has to be among its resources for the words to be
        // readable.
        Cos.putDictEntry(look, "Resources"_atom,
            parse("<</Font <</Helv <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>>>>>"));
        Cos.putDictEntry(GetOrCreateDictEntry(choice, "AP"_atom), "N"_atom, look);
        showForm();
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
        return lookDrawnLast();
    }
};

TEST_F(ChoiceDrawingTest, OfAnotherDictionaryIsShownAsItCame)
{
    // Both dictionaries are named "one" but hold different values. The look of the second must not
    // be drawn anew with the value of the first.
    add("one", "/FT /Ch /Ff 131072 /DA (/Helv 12 Tf 0 g) /V (wider than its field)");
    EXPECT_THAT(lookOfChoice("came", "one"), ::testing::HasSubstr("(came)"));
}

TEST_F(ChoiceDrawingTest, InASignedFormIsShownAsItWasSigned)
{
    // The signature field has a value, so the form counts as signed. The combo box then keeps
    // "came" although it holds "chosen".
    add("seal", "/FT /Sig /V << /Type /Sig /Contents <00> >>");
    EXPECT_THAT(lookOfChoice("chosen", "one"), ::testing::HasSubstr("(came)"));
}

TEST_F(WidgetDrawingTest, OnPaperAComboBoxHasTheChosenItem)
{
    const auto looksAfter = [&](const std::string& name, const std::string& drawn) {
        const CosObj widget = PDModel.getAnnotCosObj(widgets[name]);
        const CosObj look = MakeCosStringOrStream(
            PDModel.getCosDoc(document), "BT /F 12 Tf [(" + drawn + ")] TJ ET", 0);
        Cos.putDictEntry(look, "Resources"_atom,
            parse("<</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>>>>>>"));
        Cos.putDictEntry(GetOrCreateDictEntry(widget, "AP"_atom), "N"_atom, look);
        // Each call puts in an old look first, so the second check doesn't start from the result
        // of the first.
        MakeMissingAppearances(document);
        return ReadStreamData(Cos.getDictEntry(Cos.getDictEntry(widget, "AP"_atom), "N"_atom));
    };
    // The value F is the code of the item and Female is what it shows, so the new look has to say
    // Female.
    add("sex", "/FT /Ch /Ff 131072 /Opt [[() (-)] [(F) (Female)]] /V (F) /DA (/Helv 12 Tf 0 g)");
    showForm();
    // The text closes one string and opens another, which gives [(-)(Female)]: the look holds the
    // chosen item, but also another one in front of it.
    EXPECT_THAT(looksAfter("sex", "-)(Female"), ::testing::HasSubstr("(Female) Tj"));
    EXPECT_THAT(looksAfter("sex", "\\)HPDOH"), ::testing::HasSubstr("(Female) Tj"))
        << "letters as the numbers of their glyphs";
}

// Each case has an old look with the words in drawn, and onPaper is what the look must contain
// afterwards. Where onPaper repeats the old words, as for "EUR 1,222.50" or "Your name", the look
// is to stay; "(Bob) Tj" over "Ann" asks for a new one.
TEST_F(WidgetDrawingTest, OnPaperFieldsSayWhatTheyHoldWhoeverHasFilledThemIn)
{
    struct Case {
        std::string name, entries, drawn, onPaper;
    };
    const std::string list = "/FT /Ch /Ff 131072 /Opt [[(F) (Female)]] /V (F)";
    // Old looks use the font /F, so "/Helv 12 Tf" can only come from a new look. That is how
    // "across its place" is told, where the words are the same before and after.
    const Case cases[] = {{"name", "/FT /Tx /V (Bob)", "Ann", "(Bob) Tj"},
        {"blank", "/FT /Tx /V (Bob)", "", "(Bob) Tj"},
        {"lost with the end of its file", "/FT /Tx /V (Bob)", "", "(Bob) Tj"},
        {"amount", "/FT /Tx /V (1222.5)", "EUR 1,222.50", "EUR 1,222.50"},
        {"hint", "/FT /Tx", "Your name", "Your name"},
        {"password", "/FT /Tx /V (secret) /Ff 8192", "***", "***"},
        {"shown password", "/FT /Tx /V (secret) /Ff 8192", "secret", "(******) Tj"},
        {"sex", list, "", "(Female) Tj"}, {"of a former item", list, "Frau", "(Female) Tj"},
        {"Polish", "/FT /Ch /Ff 131072 /Opt [(A) <FEFF017B00610062>] /V <FEFF017B00610062>", "ab",
            "> Tj"},
        {"coded", list, "F", "(Female) Tj"},
        {"typed", "/FT /Ch /Ff 393216 /Opt [(Tent)] /V (Hut)", "Barn", "(Hut) Tj"},
        {"cleared", "/FT /Ch /Ff 131072 /Opt [(Choose) (Tent)] /V ()", "Tent", "/Tx"},
        {"unasked", "/FT /Ch /Ff 131072 /Opt [(Choose) (Tent)] /V ()", "Choose", "Choose"},
        {"days", "/FT /Ch /Ff 2097152 /Opt [(Mon) (Tue)] /I [0] /V (Tue)", "old marks", "(Tue) Tj"},
        {"large", "/FT /Ch /Ff 2097152 /Opt [(1) (2)] /I [1] /V (2)", "too large", "(2) Tj"},
        {"across its place", "/FT /Tx /V (Bob)", "Bob", "/Helv 12 Tf"},
        {"in a lost font", "/FT /Tx /V (Bob)", "Bob) Tj /G 9 Tf (", "/Helv 12 Tf"},
        {"in other codes", R"(/FT /Ch /Ff 131072 /Opt [(K\366ln) (Ulm)] /V (Ulm))", R"(K\232ln)",
            "(Ulm) Tj"},
        {"squeezed", "/FT /Tx /V <FEFF03C0>", "\\271", "> Tj"},
        {"squeezed list", "/FT /Ch /Opt [<FEFF03C0>]", "\\271", "> Tj"},
        {"lost list", "/FT /Ch /Opt [(1) (2)]", "", "(2) Tj"}};
    const auto looks = [&](const Case& each) {
        return GetOrCreateDictEntry(PDModel.getAnnotCosObj(widgets[each.name]), "AP"_atom);
    };
    for (const Case& each : cases) {
        add(each.name, each.entries + " /DA (/Helv 12 Tf 0 g)");
        // The words go in as they are, so a case can bring operators along: "Bob) Tj /G 9 Tf ("
        // ends the string and changes to a font that the resources lack.
        const std::string text = "BT /F 12 Tf (" + each.drawn + ") Tj ET";
        const CosObj look
            = MakeCosStringOrStream(PDModel.getCosDoc(document), "/Tx BMC " + text + " EMC", 0);
        // The codes in the old looks go by this encoding and not by that of the values, so the
        // same letter may be written \366 in the options and \232 in the look.
        Cos.putDictEntry(look, "Resources"_atom,
            parse("<</Font <</F <</Type /Font /Subtype /Type1 /BaseFont /Helvetica "
                  "/Encoding /MacRomanEncoding>>>>>>"));
        // The box is 20 wide and 80 high, so the old look stands upright where the field doesn't.
        if (each.name == "across its place")
            Cos.putDictEntry(look, "BBox"_atom, parse("[0 0 20 80]"));
        // Cases whose name begins with "lost" have no stream at all, whatever they say in drawn,
        // so renaming a case can change what it tests.
        Cos.putDictEntry(
            looks(each), "N"_atom, each.name.starts_with("lost") ? Cos.getNullObject() : look);
    }
    showForm();
    // One call covers all cases, so they also must not disturb each other.
    MakeMissingAppearances(document);
    for (const Case& each : cases)
        EXPECT_THAT(ReadStreamData(Cos.getDictEntry(looks(each), "N"_atom)),
            ::testing::HasSubstr(each.onPaper))
            << each.name;
}

// An XFA form may have thousands, and each question looks at all of them.
TEST_F(WidgetDrawingTest, NotEachFieldAsksWhetherTheFormIsSigned)
{
    constexpr int count = 30;
    for (int i = 0; i < count; ++i) {
        const std::string name = "amount" + std::to_string(i);
        add(name, "/FT /Tx /V <20AC> /DA (/Helv 12 Tf 0 g)");
        addLook(name, "N"_atom);
    }
    // This makes the document an XFA form, the kind that may have so many fields.
    RegisterDocumentContext(document, makeRef<piDocumentContext>(document));
    static int questions;
    questions = 0;
    // It only counts and reports no signature field, so the form passes for unsigned.
    const ReplacedEntry counting{DigSigHFT.enumSigFields,
        +[](PDDoc, bool (*)(PDDoc, CosObj, void*), void*) { ++questions; }};
    MakeMissingAppearances(document);
    // Asking once for each field would give at least 30 questions. Fewer than 15 shows that fields
    // share the answer.
    EXPECT_LT(questions, count / 2);
}

TEST_F(WidgetDrawingTest, ATickWhoseLooksAreLostIsDrawnOnPaper)
{
    // Four ways to lose a tick: no states at all, a state that is an empty dictionary instead of a
    // stream, the same without an AS, and, below, a stream that names a font without having it.
    add("lost", "/FT /Btn /V /Yes /AS /Yes /MK <</BC [0]>> /AP <</N <<>> >>");
    add("named alone", "/FT /Btn /V /Yes /AS /Yes /MK <</BC [0]>> /AP <</N <</Yes <<>> >> >>");
    add("without a state", "/FT /Btn /V /Yes /MK <</BC [0]>> /AP <</N <</Yes <<>> >> >>");
    add("without a frame", "/FT /Btn /V /Yes /AS /Yes /MK <</BC [0]>> /AP <</N <<>> >>");
    const CosObj latex = PDModel.getAnnotCosObj(widgets["without a frame"]);
    // A stream can't be written inside another object, so this state is added once the widget
    // exists.
    Cos.putDictEntry(Cos.getDictEntry(Cos.getDictEntry(latex, "AP"_atom), "N"_atom), "Yes"_atom,
        MakeCosStringOrStream(PDModel.getCosDoc(document), "BT /F 9 Tf ({) Tj ET", 0));
    showForm();
    MakeMissingAppearances(document);
    for (const auto& [name, widget] : widgets) {
        const CosObj looks = Cos.getDictEntry(PDModel.getAnnotCosObj(widget), "AP"_atom);
        // The new look must stand under the same state, Yes, as the value still names it.
        EXPECT_THAT(ReadStreamData(Cos.getDictEntry(Cos.getDictEntry(looks, "N"_atom), "Yes"_atom)),
            ::testing::HasSubstr("(4) Tj"))
            << name;
    }
}

TEST_F(WidgetDrawingTest, BordersAreInvertedAndFramedInTheirWidth)
{
    // With a transparent colour no frame would be drawn, and there would be no width to compare.
    setColor("RuntimeBorderIdleColor", {ColorSpec::gray});
    const std::string outlined = " /H /O /BS <</W ";
    add("one", "/FT /Tx" + outlined + "1>>");
    add("none", "/FT /Tx" + outlined + "0>>");
    add("huge", "/FT /Tx" + outlined + "70000>>");
    showForm();
    // Inverted borders are rounded and frames cut off: a border of 1 at 1.6 gives 2 and 1. At 0.4
    // it rounds to 0, while the frame falls back to its usual width of 2, as it does for a border
    // of 0.
    for (const auto& [name, zoom, inverted, framed] :
        std::initializer_list<std::tuple<const char*, double, int, int>>{{"one", 1.5, 1, 1},
            {"one", 1.6, 2, 1}, {"one", 0.4, 0, 2}, {"none", 1, 0, 2}, {"huge", 1, 1000, 1000}}) {
        view::setZoom(pageView, zoom);
        PeluView.drawNow(pageView);
        // The rectangle depends on the zoom, so it is read after the zoom is set.
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgets[name]);
        const auto isHere = [&](const DrawCall& call) { return call.rect == rect; };
        const auto frames = drawn(DrawKind::frame);
        // Searched from the end, since frames of earlier rounds are still in the list.
        const auto frame = std::find_if(frames.rbegin(), frames.rend(), isHere);
        ASSERT_NE(frame, frames.rend());
        EXPECT_EQ(frame->width, framed) << name << " " << zoom;

        // The number of earlier inversions is the index of the first new one, which is the strip
        // along the top. Its height is the width of the border.
        const std::size_t before = drawn(DrawKind::invert).size();
        DrawWidgetHighlight(pageView, GetWidgetFromAnnot(widgets[name]));
        const DeviceRect strip = drawn(DrawKind::invert)[before].rect;
        EXPECT_EQ(strip.bottom - strip.top, inverted) << name << " " << zoom;
    }
    // Later tests expect no frames, and the preference would outlast this one.
    setColor("RuntimeBorderIdleColor", {ColorSpec::transparent});
}

TEST_F(WidgetDrawingTest, AWidgetUnderThePointerHasItsOwnLook)
{
    // The background makes this one opaque, so that it can be drawn without the page behind it,
    // and TU is the text of its tooltip.
    add("opaque", std::string{pushButton} + " /MK <</BG [1]>> /TU (What it does)");
    add("clear", pushButton);
    for (const char* name : {"opaque", "clear"})
        for (const Atom key : {"N"_atom, "R"_atom})
            addLook(name, key);
    showForm();
    moveTo(centreOf("opaque"));
    EXPECT_EQ(lookDrawnLast(), "R");
    EXPECT_EQ(pellumo::ui::shownTooltip(), "What it does");
    moveTo({190, 190});
    // Leaving has to bring back the normal look and take the tooltip away.
    EXPECT_EQ(lookDrawnLast(), "N");
    EXPECT_EQ(pellumo::ui::shownTooltip(), "");
    EXPECT_THAT(takeLog(), ElementsAre("opaque.E", "opaque.X"));
    // The page shows through this one, so that it is drawn with the page.
    moveTo(centreOf("clear"));
    // The log was taken before, so the next list holds what happened to "clear" alone.
    moveTo({190, 190});
    EXPECT_THAT(takeLog(), ElementsAre("clear draw with pointer", "clear.E", "clear.X"));
}

TEST_F(WidgetDrawingTest, WhoWorksOnTheFormSeesNamesAndFrames)
{
    // The flag 2 hides this widget, yet its name and its frame must show while somebody works on
    // the form.
    add("plain", "/FT /Tx /F 2 /MK <</BC [0 1 0]>>");
    add("required", "/FT /Tx /Ff 2");
    showForm();
    // With the usual tool no names are drawn, so those found below come from the authoring tool.
    EXPECT_THAT(drawn(DrawKind::text), IsEmpty());
    PeluView.setActiveTool(PeluView.getToolByType("Authoring"_atom), true);
    PeluView.invalidateRect(pageView, nullptr);
    PeluView.drawNow(pageView);
    // The usual tool comes back before the checks, as a failing ASSERT leaves the test at once and
    // would leave the authoring tool to the next one.
    PeluView.setActiveTool(PeluView.getToolByType("Hand"_atom), true);

    const auto frames = drawn(DrawKind::frame);
    ASSERT_EQ(frames.size(), 1u) << "the other one is told by its colour";
    EXPECT_EQ(frames[0].rect, PeluView.getAnnotRect(pageView, widgets["plain"]));
    // The border colour [0 1 0] of the widget itself is used for its frame.
    EXPECT_EQ(frames[0].color, (HostColor{1, {0, fixedOne, 0}}));
    std::vector<std::u16string> names;
    for (const DrawCall& call : drawn(DrawKind::text))
        names.push_back(call.string);
    EXPECT_THAT(names, ElementsAre(u"plain", u"required"));
    // The second fill belongs to the second widget, the required one, and is red.
    EXPECT_EQ(drawn(DrawKind::fill)[1].color, (HostColor{1, {fixedOne}}));
}

}
