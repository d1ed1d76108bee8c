/*
 * Checks widgets against small forms written as PDF source. Most tests build a form, read or
 * change a widget and compare the stored entries as text, since what is left out of the file
 * matters as much as what is written. The document's modified flag is cleared once the form is set
 * up, so that isModified speaks only of what the test did afterwards. Tables of cases run through
 * a loop that makes a new form for each.
 */
#include "forms/fields/testing.h"

#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/errors.h"

namespace {

class WidgetTest : public FieldsTest {
protected:
    // The widget of a form's only field, whose annotation has these entries too.
    CWidget& newWidget(const std::string& entries)
    {
        // Field and widget share one dictionary here, so field entries such as DA or Q can be
        // passed in as well.
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget " + entries + " >>"});
        // Cleared before the widget is fetched, so a change made while fetching it would show up
        // in isModified.
        PDModel.clearDocFlags(document, docModified);
        return *find("a")->getWidget(0);
    }

    // What the annotation has under this key; nothing when it hasn't.
    static std::string entry(const CWidget& widget, Atom key)
    {
        CosObj value = Cos.getDictEntry(widget.getAnnotDict(), key);
        // An empty text means that the key is missing; an empty dictionary gives "<<>>" instead.
        return IsNull(value) ? "" : pellumo::cos::text(value);
    }

    CosObj newAppearance()
    {
        // The stream has no content. Tests care only about which object it is and which entries
        // its dictionary gets.
        const ByteStream empty = PeluSupport.openMemoryReadStream("", 0);
        CosObj appearance = Cos.newStream(PDModel.getCosDoc(document), true, empty, 0, false,
            Cos.getNullObject(), Cos.getNullObject(), -1);
        PeluSupport.closeStream(empty);
        return appearance;
    }

    bool isModified() const { return PDModel.getDocFlags(document) & docModified; }
};

}

TEST_F(WidgetTest, FontsThatOnlyAppearancesHaveComeIntoTheForm)
{
    // The font Own exists nowhere but in the resources of the appearance, while Helvetica is the
    // long name of a font that forms call Helv.
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget /DA (/Own 9 Tf) >>",
        "<< /T (b) /FT /Tx /Subtype /Widget /DA (/Helvetica 9 Tf) >>"});
    const CosObj appearance = newAppearance();
    Cos.putDictEntry(appearance, "Resources"_atom,
        parse("<< /Font << /Own << /Type /Font /Subtype /Type1 /BaseFont /Courier >> >> >>"));
    Cos.putDictEntry(GetOrCreateDictEntry(find("a")->getDict(), "AP"_atom), "N"_atom, appearance);
    PDModel.clearDocFlags(document, docModified);
    // Fetching the widgets is the step under test: it brings the fonts into the form's DR, and
    // without marking the document as modified.
    find("a")->getWidget(0);
    find("b")->getWidget(0);
    const auto fontOfForm = [&](Atom name) {
        return LookupDRFont(Cos.getDictEntry(tree->getFormDict(), "DR"_atom), name);
    };
    ASSERT_TRUE(IsDict(fontOfForm("Own"_atom)));
    EXPECT_EQ(
        Cos.getNameAtom(Cos.getDictEntry(fontOfForm("Own"_atom), "BaseFont"_atom)), "Courier"_atom);
    // The long name leads to the same font object, not to a second one.
    EXPECT_EQ(fontOfForm("Helvetica"_atom), fontOfForm("Helv"_atom));
    EXPECT_FALSE(isModified());
}

namespace {

std::string describe(const BorderStyle& border)
{
    // The style comes as its number, so "3 2" is an inset border of width 2 and "0 1" the default.
    return std::to_string(border.style) + " " + std::to_string(border.width);
}

}

TEST_F(WidgetTest, TheBorderIsReadFromEitherEntry)
{
    // The cases cover a missing entry, BS winning over Border, an unknown style name, widths that
    // aren't integers and an array too short to have a width.
    for (const auto& [entries, expected] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"", "0 1"},
            {"/BS << /S /I /W 2 >>", "3 2"},
            {"/BS << /W 2 >> /Border [0 0 5 [3]]", "0 2"},
            {"/BS << /S /Other /W 0.5 >>", "0 1"},
            {"/Border [0 0 2 [3]]", "1 2"},
            {"/Border [0 0 0]", "0 0"},
            {"/Border [0 0 1.5]", "0 1"},
            {"/Border []", "0 1"},
        }) {
        BorderStyle border;
        newWidget(entries).getBorderStyle(border);
        EXPECT_EQ(describe(border), expected) << entries;
    }
}

TEST_F(WidgetTest, AChangedBorderKeepsWhatWasNotToChange)
{
    constexpr auto keepStyle = BorderStyle::keepStyle;
    constexpr auto keepWidth = BorderStyle::keepWidth;
    // In the second case the dash [1 4] moves from Border to BS. In the fourth a width of 1.5 is
    // kept as written, though it reads as 1. The last asks for the default, so BS goes away.
    for (const auto& [entries, change, expected] :
        std::initializer_list<std::tuple<const char*, BorderStyle, const char*>>{
            {"", {BorderStyle::dashed, 2}, "<</W 2/S /D/D [3.0]>>"},
            {"/Border [0 0 2 [1 4]]", {keepStyle, 3}, "<</W 3/S /D/D [1 4]>>"},
            {"/Border [0 0 2]", {BorderStyle::underline, keepWidth}, "<</W 2/S /U>>"},
            {"/BS << /W 1.5 >>", {BorderStyle::inset, keepWidth}, "<</W 1.5/S /I>>"},
            {"/BS << /W 2 /S /B >>", {keepStyle, keepWidth}, "<</W 2/S /B>>"},
            {"/BS << /W 2 /S /B >>", {BorderStyle::solid, 1}, ""},
        }) {
        CWidget& widget = newWidget(entries);
        widget.setBorderStyle(change);
        EXPECT_EQ(entry(widget, "BS"_atom), expected) << entries;
        // Whatever was changed, the older entry must not remain beside BS, where it could
        // contradict it.
        EXPECT_EQ(entry(widget, "Border"_atom), "");
    }
}

TEST_F(WidgetTest, ATurnedAppearanceTellsTheRotation)
{
    // The widget has no MK, so only the first two numbers of the matrix can tell the rotation.
    for (const auto& [matrix, degrees] : std::initializer_list<std::pair<FixedMatrix, int>>{
             {{0, fixedOne, -fixedOne, 0, 0, 0}, 90},
             {{-fixedOne, 0, 0, -fixedOne, 0, 0}, 180},
             {{0, -fixedOne, fixedOne, 0, 0, 0}, 270},
         }) {
        CWidget& widget = newWidget("");
        widget.setNormalAppearance(Atom::none, newAppearance());
        PutMatrixEntry(widget.getCurrentAppearance(), "Matrix"_atom, matrix);
        PDModel.clearDocFlags(document, docModified);
        EXPECT_EQ(widget.getRotation(), degrees);
        // Reading the rotation must not write it down.
        EXPECT_FALSE(isModified());
        // The first change that needs an MK also records the rotation, so that R stands beside the
        // new colour.
        widget.setBackgroundColor(ColorSpec{});
        EXPECT_EQ(entry(widget, "MK"_atom), "<</R " + std::to_string(degrees) + "/BG [0.0]>>");
    }
    // With an MK its R counts, brought into the range from 0 to 359: 450 is 90 and -90 is 270.
    CWidget& widget = newWidget("/MK << /R 450 >>");
    EXPECT_EQ(widget.getRotation(), 90);
    widget.setRotation(-90);
    EXPECT_EQ(widget.getRotation(), 270);
    widget.setRotation(360);
    // A full turn is no rotation, so R is removed, but the MK stays, empty.
    EXPECT_EQ(entry(widget, "MK"_atom), "<<>>");
}

TEST_F(WidgetTest, AlignmentOverrulesWhatIsInherited)
{
    newForm({"<< /T (a) /FT /Tx /Q 2 >>"});
    CosObj field = Cos.getArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0);
    // The widget is a kid of its own, so that its Q and the field's Q of 2 are separate entries.
    addKid(field, "<< /Subtype /Widget >>");
    CWidget* widget = find("a")->getWidget(0);
    // The steps build on each other. 2 is inherited and needs no entry, 1 has to be written, 0 has
    // to be written too because removing the entry would bring back 2, and 7 is taken as 0.
    for (const auto& [alignment, stored] :
        std::initializer_list<std::pair<int, const char*>>{{2, ""}, {1, "1"}, {0, "0"}, {7, "0"}}) {
        widget->setAlignment(alignment);
        EXPECT_EQ(entry(*widget, "Q"_atom), stored);
        EXPECT_EQ(widget->getAlignment(), alignment < 3 ? alignment : 0);
    }
    // With nothing to inherit, going back to 0 removes the entry.
    Cos.removeDictEntry(field, "Q"_atom);
    widget->setAlignment(1);
    widget->setAlignment(0);
    EXPECT_EQ(entry(*widget, "Q"_atom), "");
}

TEST_F(WidgetTest, RepairsDoNotModifyTheDocument)
{
    CWidget& widget = newWidget("");
    CosObj off = newAppearance();
    // The MK is put where some programs leave it, in the "Off" appearance, and P is taken away, to
    // give the widget two things to repair.
    Cos.putDictEntry(off, "MK"_atom, parse("<< /BG [1] >>"));
    widget.setAppearance("N"_atom, "Off"_atom, off);
    Cos.removeDictEntry(widget.getAnnotDict(), "P"_atom);
    PDModel.clearDocFlags(document, docModified);

    ColorSpec background;
    widget.getBackgroundColor(background);
    EXPECT_EQ(background, (ColorSpec{ColorSpec::gray, {fixedOne}}));
    EXPECT_EQ(entry(widget, "MK"_atom), "<</BG [1]>>");
    // The MK was moved, not copied.
    EXPECT_FALSE(Cos.dictHasKey(off, "MK"_atom));
    // Asking for the page also puts P back, as the next check shows.
    EXPECT_EQ(widget.getPageIndex(), 0);
    EXPECT_TRUE(Cos.dictHasKey(widget.getAnnotDict(), "P"_atom));
    EXPECT_FALSE(isModified());
}

TEST_F(WidgetTest, AppearancesComeAndGoByKeyAndState)
{
    CWidget& widget = newWidget("/AS /On");
    CosObj on = newAppearance();
    CosObj down = newAppearance();
    widget.setAppearance("N"_atom, "On"_atom, on);
    widget.setAppearance("D"_atom, Atom::none, down);
    EXPECT_EQ(widget.getCurrentAppearance(), on);
    EXPECT_TRUE(widget.hasAppearance("N"_atom, "On"_atom));
    EXPECT_FALSE(widget.hasAppearance("N"_atom, "Off"_atom));
    // One stream under D has no states, so hasAppearance denies "On", while getAppearanceEntry
    // returns the stream for it.
    EXPECT_FALSE(widget.hasAppearance("D"_atom, "On"_atom));
    EXPECT_EQ(widget.getAppearanceEntry("D"_atom, "On"_atom), down);

    // D is still there, so only N and AS go and AP remains.
    widget.setNormalAppearance(Atom::none, Cos.getNullObject());
    EXPECT_EQ(entry(widget, "AS"_atom), "");
    EXPECT_TRUE(widget.hasAppearance("D"_atom, Atom::none));
    widget.setAppearance("D"_atom, Atom::none, Cos.getNullObject());
    // N is gone already, but with D gone too this call removes AP itself.
    widget.setNormalAppearance(Atom::none, Cos.getNullObject());
    EXPECT_FALSE(widget.hasAppearance(Atom::none, Atom::none));
}

// Each step that is undone puts the former look back.
TEST_F(WidgetTest, AppearancesThatPropertiesReplaceTakeNoNumbersForGood)
{
    CWidget& widget = newWidget("");
    widget.setNormalAppearance(Atom::none, newAppearance());
    CAgg properties;
    widget.getProperties(properties, 0);
    // Each round makes a new appearance and puts a copy of the saved one back. If replaced objects
    // kept their numbers, 3000 rounds would go well past the limit of 2000.
    for (int i = 0; i < 3000; ++i) {
        widget.setNormalAppearance(Atom::none, newAppearance());
        widget.setProperties(properties);
    }
    EXPECT_LT(Cos.getObjectNumber(newAppearance()), 2000);
}

TEST_F(WidgetTest, ChangesAreAnnouncedThroughTheField)
{
    CWidget& widget = newWidget("/Rect [0 0 50 20]");
    std::string heard;
    const TestListener listener{FormsNotification::FieldAttributeDidChange, [&](auto& record) {
                                    EXPECT_EQ(record.widget, &widget);
                                    heard += Core.getAtomString(static_cast<Atom>(record.atom));
                                    heard += " ";
                                }};
    // The same rectangle as in the form, with the top before the right edge, so nothing is
    // announced.
    widget.setRect({0, fixedFromInt(20), fixedFromInt(50), 0}); // as it is
    widget.setRect({0, fixedFromInt(30), fixedFromInt(50), 0});
    widget.setAnnotFlags(annotNoView | annotPrint, CWidget::addAnnotFlags);
    widget.setAnnotFlags(annotNoView, CWidget::clearAnnotFlags);
    widget.setHighlightMode("P"_atom);
    // Asks for the default border, which the widget has, and so stays silent too.
    widget.setBorderStyle({});
    // A default ColorSpec is black in gray, not transparent, so this does set a colour.
    widget.setBorderColor({});
    EXPECT_EQ(heard, "Rect Flags Flags H BC ");
    // Of the two flags added only Print, with the value 4, is left.
    EXPECT_EQ(entry(widget, "Rect"_atom) + entry(widget, "F"_atom) + entry(widget, "H"_atom),
        "[0.0 0.0 50.0 30.0]4/P");
}

TEST_F(WidgetTest, IdsFindTheWidgetThatHadThemFirst)
{
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget >>", "<< /T (b) /FT /Tx /Subtype /Widget >>"});
    CWidget* a = find("a")->getWidget(0);
    CWidget* b = find("b")->getWidget(0);
    const WidgetGuard guard{*a};
    const std::uint32_t id = a->getWidgetId();
    // Two widgets now have the same ID, and the lookup goes on finding the first.
    b->setWidgetId(id);
    EXPECT_EQ(FindWidgetById(id), a);
    tree->forgetFieldDict(find("a")->getDict(), false);
    EXPECT_FALSE(guard);
    EXPECT_FALSE(IsLiveWidget(a));
    // The ID isn't passed on to b, though b still lives and has it.
    EXPECT_EQ(FindWidgetById(id), nullptr);
    EXPECT_TRUE(IsLiveWidget(b));
}

TEST_F(WidgetTest, TheDefaultAppearanceIsWrittenWhereTheInheritedOneWontDo)
{
    newForm({"<< /T (a) /FT /Tx /DA (/Helv 10 Tf 0 g) >>", "<< /T (b) /FT /Tx >>"});
    CosObj fields = Cos.getDictEntry(tree->getFormDict(), "Fields"_atom);
    addKid(Cos.getArrayItem(fields, 0), "<< /Subtype /Widget >>");
    addKid(Cos.getArrayItem(fields, 1), "<< /Subtype /Widget /DA (/Helvetica 10 Tf 0 g) >>");
    CWidget* widget = find("a")->getWidget(0);
    TextAttributes wanted;
    const auto setSize = [&](int size) {
        wanted.fontSize = fixedFromInt(size);
        widget->setTextAttributes(wanted, maskFontSize);
        return entry(*widget, "DA"_atom);
    };
    // The inherited DA already says 10, so the widget gets none of its own. With 12 it does, and
    // back at 10 its own is removed again.
    EXPECT_EQ(setSize(10), "");
    EXPECT_EQ(setSize(12), "(/Helv 12 Tf 0 g)");
    EXPECT_EQ(setSize(10), "");

    // Without an inherited one, and with a font that the form doesn't have under its short name
    widget = find("b")->getWidget(0);
    // Only the size was asked for, but the font name is changed to the short one, and the form
    // gets that font.
    EXPECT_EQ(setSize(12), "(/Helv 12 Tf 0 g)");
    EXPECT_TRUE(IsDict(
        LookupDRFont(GetZazoFormDefaultResources(PDModel.getCosDoc(document)), "Helv"_atom)));
    wanted.fontSize = -1;
    // A negative size is refused before anything is written, as the unchanged DA shows.
    EXPECT_EQ(tryHost([&] { widget->setTextAttributes(wanted, maskFontSize); }), errBadParameter);
    EXPECT_EQ(entry(*widget, "DA"_atom), "(/Helv 12 Tf 0 g)");
}

TEST_F(WidgetTest, PropertiesMakeOneWidgetLookLikeAnother)
{
    const std::string look
        = "/F 4 /H /P /MK << /R 90 /BC [1.0 0.0 0.0] /BG [0.5] >> /BS << /W 2 /S /I >> "
          "/DA (/Cour 9 Tf 0 0 1 rg) /Q 1 /AA << /E << /S /Named /N /Print >> >>";
    newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [1 2 30 40] " + look + " >>",
        "<< /T (b) /FT /Tx /Subtype /Widget /Rect [0 0 5 5] /DA (/Helv 0 Tf 0 g) >>"});
    // Joins the stored entries into one text, so that a difference in any of them fails the
    // comparison. Rect isn't among them and is compared separately.
    const auto describe = [](CWidget& widget) {
        std::string text;
        for (const Atom key :
            {"F"_atom, "H"_atom, "MK"_atom, "BS"_atom, "DA"_atom, "Q"_atom, "AA"_atom, "AP"_atom})
            text += entry(widget, key) + " ";
        return text;
    };
    CWidget& a = *find("a")->getWidget(0);
    CWidget& b = *find("b")->getWidget(0);
    CAgg plainProperties, properties, reset;
    // Saved before b is changed, to be put back at the end.
    b.getProperties(plainProperties);
    a.getProperties(properties);
    b.setProperties(properties);
    EXPECT_EQ(describe(b), describe(a));
    EXPECT_EQ(PDModel.getAnnotRect(b.getAnnot()), PDModel.getAnnotRect(a.getAnnot()));
    // The plain set lacks most keys, so this tests that missing ones reset b to the defaults
    // instead of leaving a's values.
    b.setProperties(plainProperties);
    b.getProperties(reset);
    EXPECT_EQ(reset, plainProperties);
}
