/*
 * Checks what text widgets draw, in the appearance stored with the annotation and in those made
 * for the screen. Most tests write a tiny form as PDF source, set a value, regenerate, and then
 * look for operators in the content stream or for ink in a picture of the saved page. Comparing
 * appearance objects shows whether something was drawn anew or kept, and a null one that it was
 * destroyed. The modified flag of the document shows whether drawing for the screen left a trace.
 */
#include "forms/engine/fonts/testing.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/testing.h"
#include "forms/host/values/stream_data.h"
#include "pellumo/api/notifications.h"
#include "pellumo/core/notifications.h"

#include <algorithm>

namespace {

class TextWidgetTest : public FieldsTest {
protected:
    // A widget of 80 by 20 points with a border, and these entries too.
    CTextWidget& newWidget(const std::string& entries, const std::string& value)
    {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [10 10 90 30] /DA (/Helv 10 Tf 0 g) "
                 "/MK << /BC [0] >> "
            + entries + " >>"});
        CPDField* field = find("a");
        field->setValueText(plain(value));
        field->regenerateAppearances({}, false);
        // Setting up the form changes the document; with the flag cleared, isModified() tells only
        // of what the test does next.
        PDModel.clearDocFlags(document, docModified);
        return static_cast<CTextWidget&>(*field->getWidget(0));
    }

    // A missing appearance reads as "nothing", which keeps it apart from a stream that is there
    // but empty.
    static std::string contentOf(CosObj appearance)
    {
        return IsNull(appearance) ? "nothing" : ReadStreamData(appearance);
    }

    bool isModified() const { return PDModel.getDocFlags(document) & docModified; }
};

// At size 10 in Helvetica this is about 167 points wide, twice the 80 points of the widget.
constexpr const char* longText = "far more than the widget has room for";

}

TEST_F(TextWidgetTest, WhatIsTypedIntoFormsOfOtherProgramsShowsThere)
{
    for (const auto& [file, name] : std::initializer_list<std::pair<const char*, const char*>>{
             {"sample.pdf", "name"},
             {"sample.pdf", "notes"},
             {"test-forms/libreoffice.pdf", "surname"},
             {"test-forms/libreoffice.pdf", "remarks"},
         }) {
        openFields(file);
        // Else the program that makes the picture draws the fields itself.
        Cos.removeDictEntry(tree->getFormDict(), "NeedAppearances"_atom);
        CPDField* field = find(name);
        ASSERT_TRUE(field) << name;
        const FixedRect rect = PDModel.getAnnotRect(field->getWidget(0)->getAnnot());
        // Two points less on each side keep the field's border from counting as ink.
        const PagePicture::Box inside{PeluSupport.fixedToFloat(rect.left) + 2,
            PeluSupport.fixedToFloat(rect.bottom) + 2, PeluSupport.fixedToFloat(rect.right) - 2,
            PeluSupport.fixedToFloat(rect.top) - 2};
        // The empty text comes first, so whatever the file showed before must have gone; then the
        // typed text must appear in the same place.
        for (const std::string text : {"", "Typed"}) {
            field->setValueText(plain(text));
            field->regenerateAppearances({}, false);
            const PagePicture::Box ink = PagePicture{save()}.inkIn(inside);
            EXPECT_EQ(ink.left < ink.right, !text.empty()) << name;
            if (!text.empty()) {
                // Text that starts within 5 points of the left edge and ends within 50 is aligned
                // left and of a sensible size.
                EXPECT_LT(ink.left, inside.left + 5) << name;
                EXPECT_LT(ink.right, inside.left + 50) << name;
            }
        }
    }
}

// Most fields that a form calculates go on to show what they did.
TEST_F(TextWidgetTest, AnAppearanceStaysUntilTheFieldLooksDifferent)
{
    CTextWidget& widget = newWidget("", "Typed");
    // Regenerating must leave the very same object under N if nothing visible changed. Each call
    // also regenerates, so the second check after a change compares with the new look.
    const auto isKept = [&] {
        const CosObj before = widget.getAppearanceEntry("N"_atom, Atom::none);
        find("a")->regenerateAppearances({}, false);
        return widget.getAppearanceEntry("N"_atom, Atom::none) == before;
    };
    EXPECT_TRUE(isKept());
    // The entries stay in the dictionary from one round to the next. The second MK differs from
    // the first only in a colour component, so noticing that a border exists isn't enough; the
    // empty AP takes the stored appearance away.
    for (const auto& [key, value] : std::initializer_list<std::pair<Atom, const char*>>{
             {"V"_atom, "(Other)"}, {"DA"_atom, "(/Helv 9 Tf 0 g)"}, {"Rect"_atom, "[10 10 95 30]"},
             {"MK"_atom, "<< /BC [1 0 0] >>"}, {"MK"_atom, "<< /BC [1 0 1] >>"},
             {"BS"_atom, "<< /W 2 >>"}, {"Q"_atom, "1"}, {"Ff"_atom, "4096"},
             {"AP"_atom, "<< >>"}}) {
        Cos.putDictEntry(widget.getAnnotDict(), key, parse(value));
        EXPECT_FALSE(isKept()) << value;
        EXPECT_TRUE(isKept()) << value;
    }
}

TEST_F(TextWidgetTest, HelveticaStandsInWhereNoFontIsNamed)
{
    // The first has a colour but no font, and the second is a name instead of a string. Both get
    // /Helv at size 0, which means automatic, and the second gets black as well.
    for (const auto& [appearance, expected] :
        {std::pair{"(0 0 1 rg)", "0 0 1 rg /Helv 0 Tf"}, {"/Helv", "0 g /Helv 0 Tf"}}) {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [10 10 90 30] /MK << >> /DA "
            + std::string{appearance} + " >>"});
        CPDField* field = find("a");
        EXPECT_EQ(bytesOf(FormString::fromCosObj(field->getWidget(0)->getDAEntry())), expected);
        field->setValueText(plain("Typed"));
        field->regenerateAppearances({}, false);
        // MK is empty, so there is no border and the first ink from the left is the text, which
        // begins less than 5 points from the edge at 10.
        EXPECT_LT(PagePicture{save()}.inkIn({10, 10, 90, 30}).left, 15);
    }
}

TEST_F(TextWidgetTest, AnAppearanceHasTheFontThatItNames)
{
    // In a PDF name #20 stands for a space, so the content stream has the escaped spelling while
    // the resources are looked up by the plain name.
    for (const auto& [written, name] :
        {std::pair{"/Helv", "Helv"_atom}, {"/Unheard#20of", "Unheard of"_atom}}) {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /Rect [10 10 90 30] /DA ("
            + std::string{written} + " 10 Tf 0 g) >>"});
        // The bytes are UTF-16 with a byte order mark for U+0416, a Cyrillic letter that the usual
        // Latin encodings of Helvetica don't have. Drawing it must not leave the content naming a
        // font that its resources lack.
        find("a")->setValueText(
            FormString(std::string_view{"\xFE\xFF\x04\x16"}, FormString::pdfText));
        find("a")->regenerateAppearances({}, false);
        const CosObj appearance = find("a")->getWidget(0)->getAppearanceEntry("N"_atom, Atom::none);
        EXPECT_NE(contentOf(appearance).find(written), std::string::npos);
        EXPECT_TRUE(IsDict(LookupDRFont(Cos.getDictEntry(appearance, "Resources"_atom), name)))
            << written;
    }
}

// Web programs name a font of their own, in which some letters have other codes than in the form's.
TEST_F(TextWidgetTest, LettersHaveTheCodesOfTheFontThatDrawsThem)
{
    newForm(
        {"<< /T (a) /FT /Tx /Subtype /Widget /Rect [10 10 90 30] /DA (/Helvetica 10 Tf 0 g) >>"});
    const CosObj fonts = GetOrCreateDictEntry(
        GetZazoFormDefaultResources(PDModel.getCosDoc(document)), "Font"_atom);
    // In WinAnsiEncoding the code 0x99 is the trademark sign, and Z with a caron is 0x8E. In
    // PDFDocEncoding, in which the value is written, 0x99 is the Z.
    Cos.putDictEntry(fonts, "Helvetica"_atom,
        parse("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"));
    CPDField* const field = find("a");
    field->setValueText(plain("\x99")); // Z with a caron
    field->regenerateAppearances({}, false);
    const std::string drawn
        = contentOf(field->getWidget(0)->getAppearanceEntry("N"_atom, Atom::none));
    // Octal 231 is 0x99. The value's own code may appear in the stream only if /Helv draws it;
    // under the form's /Helvetica it would show the wrong sign.
    EXPECT_TRUE(drawn.find("(\\231)") == drawn.npos || drawn.find("/Helv 10 Tf") != drawn.npos)
        << drawn;
}

TEST_F(TextWidgetTest, AFormHasOneSubsetOfAFontForAllItsFields)
{
    // The hex digits serve as the field's name and, after the byte order mark FEFF, as its UTF-16
    // value.
    const auto field = [](const std::string& value) {
        return "<< /T <" + value
            + "> /FT /Tx /Subtype /Widget /Rect [10 10 90 30] "
              "/DA (/Helv 10 Tf 0 g) /MK << >> /V <FEFF"
            + value + "> >>";
    };
    newForm({field("0416"), field("04170416"), field("65E5")}); // two Cyrillic, one Japanese
    tree->forEachField(true, [](CPDField* field) {
        field->regenerateAppearances({}, false);
        return true;
    });
    const std::string fonts = outputOf("pdffonts " + save() + " | grep Identity-H");
    // Each font takes one line of the listing. The two Cyrillic fields share a letter and must
    // share a subset too, which with the Japanese one makes 2; a subset for each field would make
    // 3.
    EXPECT_EQ(std::ranges::count(fonts, '\n'), 2) << fonts;
    // The listing says yes or no to embedded, subset and Unicode map, so no font may have a "no"
    // in any of these.
    EXPECT_EQ(fonts.find(" no "), std::string::npos) << fonts;
}

TEST_F(TextWidgetTest, LowFieldsShowWholeCapitals)
{
    // A border of 1 on a height of 11 leaves 9 points, barely more than the 8.64 that a capital
    // needs at size 12. White keeps the border itself out of the measured ink.
    for (const auto& [height, entries] : std::initializer_list<std::pair<int, const char*>>{
             {11, "/MK << /BC [1] >>"}, // the border is white
             {11, "/MK << /BC [1] >> /BS << /S /B /W 1 >>"},
             {10, ""},
             {10, "/Ff 4096"},
         }) {
        newForm({"<< /T (a) /FT /Tx /Subtype /Widget /DA (/Helv 12 Tf 0 g) /Rect [10 10 90 "
            + std::to_string(10 + height) + "] " + entries + " >>"});
        find("a")->setValueText(plain("H"));
        find("a")->regenerateAppearances({}, false);
        // The box reaches beyond the field above and below, so ink is measured there as well.
        const PagePicture::Box ink = PagePicture{save()}.inkIn({12, 5, 90, 30});
        // Capitals of Helvetica are about 0.72 of the font size high, here 8.64 points; a clipped
        // H would measure less.
        EXPECT_NEAR(ink.top - ink.bottom, 0.72 * 12, 0.5) << entries;
    }
}

TEST_F(TextWidgetTest, TooLongATextIsMarkedOnScreenAlone)
{
    using State = CTextWidget::OverflowState;
    // Three lines at size 10 don't fit into a height of 20, though each is short. Flag 4096 makes
    // a field multiline, and 16777216 makes it a comb, which here has a cell for each of the 4
    // letters.
    for (const auto& [entries, text, expected] :
        std::initializer_list<std::tuple<const char*, const char*, State>>{
            {"", "short", State::fits},
            {"", longText, State::overflows},
            {"/Ff 1", longText, State::fits}, // read-only
            {"/Ff 4096", "one\rtwo\rthree", State::overflows},
            {"/MaxLen 4 /Ff 16777216", "comb", State::fits},
        }) {
        CTextWidget& widget = newWidget(entries, text);
        EXPECT_EQ(widget.computeOverflowState(), expected) << entries << text;
        // Asked without having been drawn, as after a file was opened
        CTextField& field = static_cast<CTextField&>(*widget.getField());
        // A second widget on the same annotation starts with nothing remembered, so it has to
        // measure for itself and must come to the same answer.
        CTextWidget again{field, widget.getAnnot(), 0};
        EXPECT_EQ(again.computeOverflowState(), expected) << entries << text;

        const bool isMarked = expected == State::overflows;
        EXPECT_EQ(
            contentOf(widget.getStateAppearance(1)).find("/Ind Do") != std::string::npos, isMarked);
        // The mark is for the screen only: the appearance stored with the annotation doesn't have
        // it, even when the text overflows.
        EXPECT_EQ(contentOf(widget.getCurrentAppearance()).find("/Ind Do"), std::string::npos);
        EXPECT_EQ(IsNull(widget.getOverflowAppearance(fixedFromInt(5))), !isMarked);
        EXPECT_FALSE(isModified());
    }
}

TEST_F(TextWidgetTest, AppearancesForTheScreenAreMadeOnceAndNeverSaved)
{
    InitStateAppearanceCache();
    CTextWidget& widget = newWidget("", "shown");
    constexpr const char* border = "re\ns";
    // For a text that fits, mode 1 needs nothing of its own and gives the stored appearance
    // itself.
    EXPECT_EQ(widget.getStateAppearance(1), widget.getCurrentAppearance());
    CosObj bare = widget.getStateAppearance(2);
    EXPECT_EQ(contentOf(bare).find(border), std::string::npos);
    EXPECT_EQ(widget.getStateAppearance(2), bare);
    // Mode 3 has the frame again. The cache holds one appearance for a widget, so making this one
    // destroys the one of mode 2, whose handle then reads as null.
    CosObj framed = widget.getStateAppearance(3);
    EXPECT_NE(contentOf(framed).find(border), std::string::npos);
    EXPECT_TRUE(IsNull(bare)); // replaced
    EXPECT_FALSE(isModified());
    save();
    // Saving drops what was made for the screen, so the handle is null afterwards.
    EXPECT_TRUE(IsNull(framed));

    ColorSpec red;
    red.set(ColorSpec::rgb, fixedOne);
    CosObj highlighted = widget.getHighlightAppearance(&red, nullptr, Atom::none, Atom::none);
    // RG sets the colour of strokes, so this is the border; Tx BMC shows that the text is drawn
    // along with it.
    EXPECT_NE(contentOf(highlighted).find("1 0 0 RG"), std::string::npos);
    EXPECT_NE(contentOf(highlighted).find("Tx BMC"), std::string::npos);
    // The same colours give the same object, while red as the fill instead of the border asks for
    // another look.
    EXPECT_EQ(widget.getHighlightAppearance(&red, nullptr, Atom::none, Atom::none), highlighted);
    EXPECT_NE(widget.getHighlightAppearance(nullptr, &red, Atom::none, Atom::none), highlighted);
    EXPECT_FALSE(isModified());
    // A border of 9 on both sides leaves 2 points of the height of 20.
    CTextWidget& thick = newWidget("/BS << /W 9 >>", "shown");
    EXPECT_TRUE(IsNull(thick.getHighlightAppearance(nullptr, &red, Atom::none, Atom::none)))
        << "the border would hide what another program has drawn";
}

TEST_F(TextWidgetTest, MarkedAppearancesGoWhenThePersonWantsOthers)
{
    // The static makes the registration happen once, even if the test is repeated in one process.
    static const bool once = (RegisterTextWidgetNotifications(), true);
    EXPECT_TRUE(once);
    for (const char* text : {"short", longText}) {
        CTextWidget& widget = newWidget("", text);
        // Mode 2 is built and cached for either text; mode 1 would give the stored appearance for
        // the short one, and nothing could be dropped.
        CosObj shown = widget.getStateAppearance(2);
        // The unrelated preference goes first, and the check at the start of the next round shows
        // that it dropped nothing.
        for (const char* preference : {"Other", "ShowOverflow"}) {
            EXPECT_FALSE(IsNull(shown));
            pellumo::hostNotifications().send(
                HostNotification::didChangePreference, "Highlight", preference);
        }
        // Only the overflowing text could carry the mark, so the short one's appearance outlives
        // both changes.
        EXPECT_EQ(IsNull(shown), text == longText);
    }
}

TEST_F(TextWidgetTest, AHiddenWidgetIsDrawnWhenItIsShownAgain)
{
    // Flag 2 is the hidden flag of an annotation, and no appearance is made while it is set.
    // Clearing it must bring the drawing about without a call to regenerate.
    CTextWidget& widget = newWidget("/F 2", "shown");
    EXPECT_EQ(contentOf(widget.getCurrentAppearance()), "nothing");
    widget.setAnnotFlags(annotHidden, CWidget::clearAnnotFlags);
    EXPECT_NE(contentOf(widget.getCurrentAppearance()).find("(shown)"), std::string::npos);
}

TEST_F(TextWidgetTest, WhatTheAuthorDrewStaysAroundTheText)
{
    // A border of 1 is stroked along its middle, half a point inside the edge, so 80 by 20 gives a
    // rectangle of 79 by 19. A quarter turn swaps the two.
    for (const auto& [rotation, frame] :
        std::initializer_list<std::pair<int, const char*>>{{0, "79 19 re"}, {90, "19 79 re"}}) {
        CTextWidget& widget = newWidget("", "new");
        widget.setRotation(rotation);
        widget.regenerateAppearance();
        CosObj appearance = widget.getCurrentAppearance();
        // Without MK the widget no longer knows the border, so the frame can only come from the
        // appearance that is already there.
        Cos.removeDictEntry(widget.getAnnotDict(), "MK"_atom);
        // The empty text goes second: removing the text must leave the frame just as replacing it
        // does.
        for (const char* text : {"newer", ""}) {
            widget.getField()->setValueText(plain(text));
            widget.regenerateAppearance();
            const std::string content = contentOf(widget.getCurrentAppearance());
            EXPECT_NE(widget.getCurrentAppearance(), appearance);
            EXPECT_NE(content.find(frame), std::string::npos) << rotation;
            EXPECT_EQ(content.find("(new)"), std::string::npos);
            EXPECT_EQ(content.find("(newer)") != std::string::npos, *text != 0);
            // PDF keeps the rotation in MK, which was taken away above, yet the widget still has
            // to know it after each redrawing.
            EXPECT_EQ(widget.getRotation(), rotation);
        }
    }
}

TEST_F(TextWidgetTest, ABorderWithoutWidthIsNotDrawn)
{
    // newWidget() gives every case a border colour, so the width alone decides. The third number
    // of Border is the width.
    for (const auto& [entries, isDrawn] :
        std::initializer_list<std::pair<const char*, bool>>{{"/BS << /W 1 >>", true},
            {"/BS << /W 0 /S /B >>", false}, {"/Border [0 0 0]", false}}) {
        const std::string content = contentOf(newWidget(entries, "a").getCurrentAppearance());
        // Content without a border begins with the marked text at once, as nothing is painted
        // before it.
        EXPECT_EQ(content.starts_with("/Tx"), !isDrawn) << content;
    }
}

TEST_F(TextWidgetTest, AFileMaySayAnythingOfItsSize)
{
    // Among these are a width of 60000, corners in reverse order, no area at all, too few numbers,
    // a string in place of the array, and numbers far out of range.
    for (const char* rect : {"[-30000 0 30000 10]", "[30000 30000 -30000 -30000]", "[0 0 0 0]",
             "[1 2]", "(x)", "[1e30 -1e30 0 0]"})
        for (const char* look : {"/BS << /W 30000 /S /B >>", "/BS << /W -5 >>",
                 "/Ff 16777216 /MaxLen 2000000000", "/Ff 4096 /MK << /R 90 /BC [1 2 3 4 5] >>"}) {
            newForm({std::string{"<< /T (a) /FT /Tx /Subtype /Widget /DA (/Helv 0 Tf 0 g) /V (long "
                                 "text) /Rect "}
                + rect + " " + look + " >>"});
            CWidget& widget = *find("a")->getWidget(0);
            // What is drawn doesn't matter here. Regenerating and both screen modes have to end
            // with 0 from tryHost, whatever the entries say.
            EXPECT_EQ(tryHost([&] {
                find("a")->regenerateAppearances({}, false);
                widget.getStateAppearance(1);
                widget.getStateAppearance(2);
            }),
                0)
                << rect << look;
        }
}
