/*
 * Draws widgets through WidgetAppearanceContext and checks the results in two ways: as operators
 * in the content, or as dark and light places on a rendered page. For a picture, a test first
 * shows its appearances at places that don't overlap, then saves the document once and measures
 * distances in points. The fixture turns default appearance strings into the attributes that the
 * drawing methods take, and builds older appearances for the merges. The last test swaps the
 * host's table of routines, to make one dictionary entry after another fail.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"

#include <gmock/gmock.h>

namespace {

using ::testing::HasSubstr;
using ::testing::Not;

constexpr ColorSpec white{ColorSpec::gray, {fixedOne}};
// A default ColorSpec paints black; the band behind a row relies on it.
constexpr ColorSpec black{};

FormString text(const char* characters)
{
    return FormString::plain(characters);
}

class WidgetAppearanceTest : public AppearanceTest {
protected:
    // The string is parsed as a PDF string in parentheses, so any parentheses within it have to be
    // balanced.
    TextAttributes attributesOf(const char* defaultAppearance)
    {
        TextAttributes attributes;
        const std::string string = std::string{"("} + defaultAppearance + ")";
        ParseDefaultAppearance(parse(cosDocument, string), attributes);
        // The default appearance names a resource such as Helv, while the metrics in textAttrs are
        // looked up by the base name.
        attributes.font = MapFontAliasToBaseName(attributes.fontResource);
        return attributes;
    }

    // A single line is centred between the upper and lower edge, several lines begin at the top.
    // Give the height of the widget where it isn't 20 points.
    TextEditAttrs textAttrs(const char* defaultAppearance, TextEditAttrs::HorizontalAlign align,
        Fixed boxHeight = fixedFromInt(20), bool multiline = false)
    {
        const TextAttributes attributes = attributesOf(defaultAppearance);
        TextEditAttrs attrs = TextAttrsFromDA(attributes);
        attrs.hAlign = align;
        attrs.vAlign = multiline ? TextEditAttrs::top : TextEditAttrs::middle;
        attrs.multiline = multiline;
        attrs.boxHeight = boxHeight;
        // TextAttrsFromDA gives attributes without line metrics, so they are filled in afterwards;
        // the result says whether the font had any.
        attrs.hasLineMetrics = GetDAFontLineMetrics(cosDocument, attributes.font, attrs);
        return attrs;
    }

    // Box, matrix and resources are given in PDF syntax. The form is not on a page until a test
    // shows it or a merge takes it over.
    CosObj newForm(const std::string& content, const char* box, const char* matrix,
        const char* resources = "<< >>")
    {
        const CosObj form = NewContentStream(cosDocument, content);
        Cos.putDictEntry(form, "Subtype"_atom, parse(cosDocument, "/Form"));
        Cos.putDictEntry(form, "BBox"_atom, parse(cosDocument, box));
        Cos.putDictEntry(form, "Matrix"_atom, parse(cosDocument, matrix));
        Cos.putDictEntry(form, "Resources"_atom, parse(cosDocument, resources));
        return form;
    }
};

// How far the dark parts of the widget are from its sides.
struct Margins {
    double left, bottom, right, top;
};
Margins marginsIn(const PagePicture& page, const FixedRect& rect)
{
    // Fixed counts in fractions of a point, the picture in whole points as doubles.
    const auto points = [](Fixed value) { return double(value) / fixedOne; };
    const PagePicture::Box box{
        points(rect.left), points(rect.bottom), points(rect.right), points(rect.top)};
    const PagePicture::Box ink = page.inkIn(box);
    // Each distance is positive inwards: for a widget from 10 to 60, ink that begins at 12.9 gives
    // a left margin of 2.9.
    return {ink.left - box.left, ink.bottom - box.bottom, box.right - ink.right, box.top - ink.top};
}

TEST_F(WidgetAppearanceTest, TextStandsWhereItsFieldWantsIt)
{
    using Attrs = TextEditAttrs;
    // In the order left, top, right, bottom: 2 points at the ends of the line, 1 above and below
    // it.
    constexpr FixedRect insets = {2 * fixedOne, fixedOne, 2 * fixedOne, fixedOne};
    struct Case {
        int rotation;
        Attrs::HorizontalAlign align;
        // Pointers to members, so that one check serves each direction. With a rotation of 90 the
        // text runs upwards, so it begins at the bottom margin.
        double Margins::*nearSide; // where the text begins or ends
        double Margins::*farSide;
    };
    const Case cases[] = {
        {0, Attrs::left, &Margins::left, &Margins::right},
        {0, Attrs::right, &Margins::right, &Margins::left},
        {90, Attrs::left, &Margins::bottom, &Margins::top},
        {90, Attrs::right, &Margins::top, &Margins::bottom},
        {180, Attrs::left, &Margins::right, &Margins::left},
        {270, Attrs::left, &Margins::top, &Margins::bottom},
    };
    std::vector<FixedRect> rects;
    for (const Case& each : cases) {
        // Widgets are at most 50 wide, so steps of 60 keep them apart.
        const int place = static_cast<int>(rects.size()) * 60;
        // Turned by 90 or 270 degrees, the widget is 20 wide and 50 high; the text still has 50
        // points along its line.
        const bool isUpright = each.rotation % 180 != 0;
        // A copy, as the vector may move its elements while it grows.
        const FixedRect rect
            = rects.emplace_back(rectOf(place, 10, isUpright ? 20 : 50, isUpright ? 50 : 20));
        WidgetAppearanceContext appearance{&rect, each.rotation, cosDocument};
        appearance.beginVariableText();
        appearance.drawSingleLineText(insets, textAttrs("/Helv 12 Tf 0 g", each.align), text("HH"));
        appearance.endVariableText();
        show(appearance.finish(), rect);
    }
    // One picture for all cases, taken after the last of them was shown.
    const PagePicture page{save()};
    for (std::size_t i = 0; i < rects.size(); ++i) {
        const Margins margins = marginsIn(page, rects[i]);
        EXPECT_NEAR(margins.*cases[i].nearSide, 2 + 0.9, 0.5) << i; // an H has some space around it
        // Two letters of 8.7 points end 2 points before the far side at most: 50 - 2 - 17.4 leaves
        // 30.6, and the space within the last H adds 0.9, which makes 31.5.
        EXPECT_NEAR(margins.*cases[i].farSide, 50 - 2 - 2 * 8.7 + 0.9, 0.7) << i;
    }
    // The line is centred, so the space below and above differs by no more than the 2 points
    // allowed for the font's own metrics.
    EXPECT_NEAR(marginsIn(page, rects[0]).bottom, marginsIn(page, rects[0]).top, 2);
}

TEST_F(WidgetAppearanceTest, AutomaticSizeFillsTheField)
{
    const FixedRect lowest = rectOf(10, 10, 200, 20), narrow = rectOf(10, 40, 60, 20),
                    several = rectOf(10, 70, 100, 60), tiny = rectOf(10, 140, 20, 10);
    // Draws with an automatic size and returns what the text takes, so that the checks can compare
    // it with the widget.
    const auto draw = [&](const FixedRect& rect, const char* words, bool multiline) {
        WidgetAppearanceContext appearance{&rect, 0, cosDocument};
        const TextEditAttrs attrs
            = textAttrs("/Helv 0 Tf 0 g", TextEditAttrs::left, rect.top - rect.bottom, multiline);
        FixedRect extent;
        if (multiline)
            appearance.drawMultiLineText({}, attrs, text(words), &extent);
        else
            appearance.drawSingleLineText({}, attrs, text(words), &extent);
        show(appearance.finish(), rect);
        return extent;
    };
    // Here the height is the limit: a short word in a wide field grows until its line nearly fills
    // the 20 points.
    EXPECT_NEAR(draw(lowest, "Height", false).top, fixedFromInt(19), fixedOne); // and half a gap
    // Here the width is the limit, and the line has to reach the 50 or more points of the field to
    // within a tenth of a point.
    EXPECT_NEAR(
        draw(narrow, "This is wide", false).right, narrow.right - narrow.left, fixedOne / 10);
    const FixedRect extent = draw(several,
        "Enough words to make the text much smaller than usual, or it would not fit into the field "
        "at all, which has room for some lines only; and still more of them.",
        true);
    // In a field 60 points high the lines have to take more than 45 but no more than 60.
    EXPECT_GT(extent.top, (several.top - several.bottom) * 3 / 4);
    EXPECT_LE(extent.top, several.top - several.bottom);
    // The size stops shrinking at some point, so this text has to be wider than its field.
    EXPECT_GT(draw(tiny, "Too long for the smallest size", false).right, tiny.right - tiny.left);
    // An empty text is never laid out and reports an empty extent.
    EXPECT_EQ(draw(tiny, "", false), FixedRect{});
}

TEST_F(WidgetAppearanceTest, CombCharactersStandInTheirCells)
{
    const FixedRect rect = rectOf(0, 0, 100, 20);
    WidgetAppearanceContext appearance{&rect, 0, cosDocument};
    // Five cells in 100 points need four lines between them, at 20, 40, 60 and 80.
    appearance.drawFrame(nullptr, {.borderColor = black, .comb = true, .combCells = 5});
    EXPECT_THAT(appearance.getWriter().getContent(),
        HasSubstr(
            "20 19 m\n20 0.5 l\n40 19 m\n40 0.5 l\n60 19 m\n60 0.5 l\n80 19 m\n80 0.5 l\ns\n"));
    // Drops the frame but keeps box and document. The lines between the cells would otherwise
    // count as ink below.
    appearance.reset();
    TextEditAttrs attrs = textAttrs("/Cour 10 Tf 0 g", TextEditAttrs::combRight);
    attrs.combCells = 5;
    appearance.drawSingleLineText({}, attrs, text("HH"));
    show(appearance.finish(), rect);
    const PagePicture page{save()};
    // Aligned to the right, two letters fill the cells 3 and 4. In an empty cell the left margin
    // is nearly the whole 20 points; in a filled one the letter is centred.
    for (int cell = 0; cell < 5; ++cell) {
        const Margins margins = marginsIn(page, rectOf(cell * 20, 0, 20, 20));
        if (cell < 3)
            EXPECT_GT(margins.left, 19) << "in cell " << cell;
        else
            EXPECT_NEAR(margins.left, margins.right, 0.6);
    }
}

TEST_F(WidgetAppearanceTest, TheDefaultAppearanceIsWrittenWithASize)
{
    const FixedRect rect = rectOf(0, 0, 100, 20);
    WidgetAppearanceContext appearance{&rect, 0, cosDocument};
    // Each writing starts from empty content. The result is a copy, so the next reset can't change
    // it.
    const auto written = [&](auto write) {
        appearance.reset();
        write();
        return appearance.getWriter().getContent();
    };
    const CosObj automatic = parse(cosDocument, "(/Helv 0 Tf 0 g)");
    // Without a size the 0 stays in the string.
    EXPECT_EQ(
        written([&] { appearance.writeDefaultAppearance(automatic); }), "BT\n/Helv 0 Tf 0 g\n");
    // A size of 0 asks for the default one, which is 12 here.
    EXPECT_EQ(written([&] { appearance.writeDefaultAppearanceWithSize(automatic, 0); }),
        "BT\n/Helv 12 Tf 0 g\n");
    // The inset of 1 leaves 96 by 18 points, too little for this text even at 4 points, so it gets
    // that smallest size.
    EXPECT_EQ(written([&] {
        appearance.writeDefaultAppearanceAutoSize(automatic, attributesOf("/Helv 0 Tf 0 g"),
            text("a much too long text that does not fit into this small field at all"), fixedOne,
            false);
    }),
        "BT\n/Helv 4 Tf 0 g\n");
    // The null object is no string: not even a text object is begun.
    EXPECT_EQ(written([&] { appearance.writeDefaultAppearance(Cos.getNullObject()); }), "");
}

TEST_F(WidgetAppearanceTest, NewTextTakesThePlaceOfTheOldOneInTheAuthorsFrame)
{
    // All these have a black bar at the lower edge of the widget, of 100 by 20 points.
    struct Case {
        const char* name;
        std::string content;
        const char* box = "[0 0 100 20]";
        const char* matrix = "[1 0 0 1 0 0]";
    };
    // The 2 points at the lower edge belong to the author's frame and have to survive each
    // replacement.
    const std::string bar = "0 g 0 0 100 2 re f\n";
    // The contents try what could mislead a search for the text: EMC within a string, marked
    // content inside other marked content, an inline image whose data has a parenthesis, a text
    // without an end. The others try coordinates. In the scaled case a bar 10 wide and 0.2 high at
    // (30, 50) goes through the matrix to 10 * 30 - 300 = 0 and 10 * 50 - 500 = 0, and becomes 100
    // by 2.
    const Case cases[] = {
        {"text and a frame around it",
            bar + "/Tx BMC\nq BT /F 12 Tf 1 0 0 1 5 5 Tm (old EMC \\) EMC ) Tj ET Q\nEMC\n0.5 g"},
        {"marked content within the text",
            bar + "/Tx  BMC /Span << /A (x) >> BDC (old) EMC (old) /P BMC EMC EMC 0.5 g"},
        {"no text yet", bar + "0.5 g"},
        {"a chosen item's ground outside of the text",
            bar
                + "q\n0.6 0.7568627450980392 0.8549019607843137 rg\n0 5 60 9 re\nf\nQ\n/Tx BMC "
                  "EMC"},
        {"texts that nothing marks", bar + "q 0 5 60 9 re f BT (old) Tj ET Q BT (old) Tj ET"},
        {"a text that doesn't end", bar + "/Tx BMC (old"},
        {"an image before it",
            bar + "q 1 0 0 1 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID ( EI Q /Tx BMC (old) EMC"},
        {"a box in the coordinates of the page", "0 g 300 500 100 2 re f /Tx BMC (old) EMC",
            "[300 500 400 520]"},
        {"a box that is moved and scaled", "0 g 30 50 10 0.2 re f /Tx BMC (old) EMC",
            "[30 50 40 52]", "[10 0 0 10 -300 -500]"},
        {"coordinates that the content moves",
            bar + "q 9 0 0 9 0 0 cm Q q 1 0 0 1 300 500 cm 2 0 0 .5 -7 0 cm /Tx BMC (old) EMC Q"},
        {"coordinates that stay moved", bar + "1 0 0 1 300 500 cm"},
    };
    const TextAttributes attributes = attributesOf("/Helv 12 Tf 0 g");
    const CosObj formResources = GetZazoFormDefaultResources(cosDocument);
    int place = 0;
    for (const Case& each : cases) {
        // The first case stands at 30, the next at 60 and so on, which leaves 10 points between
        // widgets.
        const FixedRect rect = rectOf(0, place += 30, 100, 20);
        CosObj appearance = newForm(each.content, each.box, each.matrix);
        std::string content, before;
        // Each round takes the result of the one before as the existing appearance, so remains of
        // a replacement would pile up.
        for (int round = 0; round < 3; ++round) { // a value changes more than once
            WidgetAppearanceContext context{&rect, 0, cosDocument};
            context.getWriter().setFillGray(fixedOne / 2); // what comes before the text isn't kept
            context.beginVariableText();
            context.drawSingleLineText(
                {}, textAttrs("/Helv 12 Tf 0 g", TextEditAttrs::right), text("HH"));
            context.endVariableText();
            appearance = ReplaceVariableText(context, appearance, attributes, formResources);
            ASSERT_EQ(Cos.getObjectType(appearance), CosKind::stream) << each.name;
            // After the loop, before holds the content of the second round and content that of the
            // third.
            before = std::exchange(content, ReadStreamData(appearance));
        }
        // Replacing a text by the same one must change nothing any more, or appearances would grow
        // with each edit.
        EXPECT_EQ(content, before) << each.name;
        EXPECT_THAT(content, Not(HasSubstr("old"))) << each.name;
        // The first BT is also the last, so no second text object was left or added.
        EXPECT_EQ(content.find("BT"), content.rfind("BT")) << each.name;
        show(appearance, rect);
    }
    const PagePicture page{save()};
    // Walks back from the last widget. The one at 30 is case 0, as 30 / 30 - 1 = 0.
    for (; place > 0; place -= 30) {
        const char* name = cases[place / 30 - 1].name;
        // One point up is the middle of the author's bar, which has to be dark still.
        EXPECT_LT(page.at(10, place + 1), 50) << name;
        // Starts 3 points up, so that the bar isn't taken for the text.
        const Margins text = marginsIn(page, rectOf(0, place + 3, 100, 17));
        // Two letters aligned to the right begin at 100 - 17.4 + 0.9 = 83.5, whatever the old
        // content did to the coordinates.
        EXPECT_NEAR(text.left, 100 - 2 * 8.7 + 0.9, 0.7) << name;
        EXPECT_NEAR(text.right, 0.9, 0.5) << name;
    }
}

TEST_F(WidgetAppearanceTest, ANewFrameKeepsTheText)
{
    const FixedRect rect = rectOf(10, 10, 100, 20);
    // Three dark parts: a frame over the whole widget, the marked text over its left half, and a
    // small square after the text. The square begins where the text ends, so it would show if it
    // were kept.
    const CosObj old
        = newForm("0 g 300 500 100 20 re f /Tx BMC 0 g 300 500 50 20 re f EMC 0 g 350 500 9 9 re f",
            "[300 500 400 520]", "[1 0 0 1 0 0]",
            "<< /Font << /F << /Subtype /Type1 /BaseFont /Courier >> >> >>");
    WidgetAppearanceContext context{&rect, 0, cosDocument};
    context.fillBackground(fixedOne, &white, false);
    const CosObj merged = ReplaceAppearanceFrame(context, old);
    // The kept text may use fonts of its old appearance, so these have to come along into the new
    // resources.
    EXPECT_TRUE(IsDict(Cos.getDictEntry(
        Cos.getDictEntry(Cos.getDictEntry(merged, "Resources"_atom), "Font"_atom), "F"_atom)));
    show(merged, rect);
    const Margins text = marginsIn(PagePicture{save()}, rect);
    EXPECT_NEAR(text.left, 0, 0.3);
    // The text ends at 50 of 100 points. With the square, which reaches to 59, the margin would be
    // 41.
    EXPECT_NEAR(text.right, 50, 0.3);

    // Nothing is marked as text in this one, so the merge has to give the new frame unchanged.
    const CosObj frameOnly
        = ReplaceAppearanceFrame(context, newForm("f", "[0 0 1 1]", "[1 0 0 1 0 0]"));
    EXPECT_EQ(ReadStreamData(frameOnly), context.getWriter().getContent());
}

TEST_F(WidgetAppearanceTest, RowsFollowEachOtherDownTheList)
{
    const FixedRect rect = rectOf(0, 0, 100, 60);
    for (const bool hasCharacteristics : {true, false}) {
        WidgetAppearanceContext list{&rect, 0, cosDocument};
        list.setHasCharacteristics(hasCharacteristics);
        list.beginVariableText();
        list.setUpRows(fixedOne, attributesOf("/Helv 0 Tf 0 g"));
        const Fixed height = list.getRowHeight(text("H"));
        // The automatic size becomes 12 for lists, and a line takes 1.156 times that: 13.87
        // points.
        EXPECT_NEAR(height, 12 * 1.156 * fixedOne, fixedOne / 100);
        // An offset of one row puts the band behind the second row. It is painted before the rows,
        // or it would cover the letter.
        list.fillRowBand(height, height, black);
        // Without characteristics the rows are drawn in the font of the default appearance, so
        // that has to be written before they start.
        if (!hasCharacteristics)
            list.writeDefaultAppearanceWithSize(parse(cosDocument, "(/Helv 0 Tf 0 g)"), 0);
        list.startRows();
        list.drawRow(text("H"), height);
        list.drawRow(text("H"), height, &white);
        list.drawRow(text("H"), height);
        list.endVariableText();
        // The list without characteristics stands at 0, the other one at 200.
        show(list.finish(), rectOf(hasCharacteristics * 200, 0, 100, 60));
    }
    const PagePicture page{save()};
    for (const int left : {0, 200}) {
        // Below the border of 1 point the first row goes from 59 down to 45.13 and the second to
        // 31.26. So 52 is on the light ground of the first and 38 on the band.
        EXPECT_GT(page.at(left + 50, 52), 200);
        EXPECT_LT(page.at(left + 50, 38), 50);
        // The tops of the first and the third row. The second has its letter on a dark ground,
        // where ink can't be told from the band.
        for (const double top : {59.0, 59 - 2 * 13.87}) {
            const PagePicture::Box row{left + 2.0, top - 13, left + 90.0, top - 1};
            const PagePicture::Box letter = page.inkIn(row);
            EXPECT_NEAR(letter.top - letter.bottom, 8.6, 0.6);
            EXPECT_NEAR(letter.left, left + 2.9, 0.5);
        }
        // A point within the left stem of the second H, which is light only if the row was drawn
        // in the colour given for it.
        EXPECT_GT(page.at(left + 3.6, 59 - 13.87 - 7), 200) << "white on the band";
    }
}

// Some viewers, and whoever prints, leave out what stands outside of a text.
TEST_F(WidgetAppearanceTest, TextsBeginWhoeverHasSetTheirFont)
{
    const FixedRect rect = rectOf(0, 0, 100, 20);
    const TextEditAttrs attributes = textAttrs("/Helv 10 Tf 0 g", TextEditAttrs::left);
    for (const bool hasCharacteristics : {true, false}) {
        WidgetAppearanceContext field{&rect, 0, cosDocument};
        field.setHasCharacteristics(hasCharacteristics);
        field.drawSingleLineText({}, attributes, text("H"));
        const std::string content = ReadStreamData(field.finish());
        EXPECT_LT(content.find("BT"), content.find("Tj")) << content;
        // Text objects can't be nested in PDF, so the text must not begin another one where one is
        // open.
        EXPECT_EQ(content.find("BT"), content.rfind("BT")) << content;
    }
}

TEST_F(WidgetAppearanceTest, IconsFitAsTheirButtonSays)
{
    // Twice as wide as high, so that width and height ask for different scales in a square button.
    const CosObj form = newForm("0 0 200 100 re f", "[0 0 200 100]", "[1 0 0 1 0 0]");
    const FixedRect rect = rectOf(0, 0, 104, 104);
    // Returns the six numbers in front of the first cm operator, which place the icon.
    const auto fitted = [&](const char* when, const char* how, const FixedRect& widget) {
        IconFit fit;
        fit.scaleWhen = Core.atomFromString(when);
        fit.scaleHow = Core.atomFromString(how);
        WidgetAppearanceContext button{&widget, 0, cosDocument};
        button.drawIconAndCaption(fit, fixedOne, 1, form, attributesOf("/Helv 0 Tf"), {}, false);
        const std::string& content = button.getWriter().getContent();
        const std::size_t end = content.find(" cm");
        const std::size_t start = content.rfind('\n', end) + 1;
        return content.substr(start, end - start);
    };
    // The 104 points leave 100 from 2 to 102. The width allows a scale of 0.5, which makes the
    // icon 50 high and centres it at 2 + 25 = 27.
    EXPECT_EQ(fitted("A", "P", rect), "0.5 0 0 0.5 2 27");
    // Without keeping the proportions each direction gets its own scale: 100 / 200 and 100 / 100.
    EXPECT_EQ(fitted("A", "A", rect), "0.5 0 0 1 2 2");
    // Unscaled, the icon sticks out equally on both sides: 2 + (100 - 200) / 2 = -48.
    EXPECT_EQ(fitted("N", "P", rect), "1 0 0 1 -48 2");
    // S enlarges icons that are smaller than their room, and this one is larger.
    EXPECT_EQ(fitted("S", "P", rect), "1 0 0 1 -48 2");
    // The 400 points allow 2 across and 4 upwards. The smaller counts, and the height of 200
    // leaves 100 above and below.
    EXPECT_EQ(fitted("S", "P", rectOf(0, 0, 404, 404)), "2 0 0 2 2 102");
    // B shrinks icons that are too large and leaves this one as it is, centred at 2 + 100 and 2 +
    // 150.
    EXPECT_EQ(fitted("B", "P", rectOf(0, 0, 404, 404)), "1 0 0 1 102 152");
    EXPECT_EQ(fitted("A", "P", rectOf(0, 0, 204, 104)), "1 0 0 1 2 2");

    WidgetAppearanceContext button{&rect, 0, cosDocument};
    TextAttributes bad = attributesOf("/Helv 0 Tf");
    // PDF knows the alignments 0 to 2.
    bad.quadding = 3;
    EXPECT_EQ(tryHost([&] { button.drawIconAndCaption({}, 0, 0, form, bad, text("x"), true); }),
        errBadParameter);
}

TEST_F(WidgetAppearanceTest, TheMarkOfAnOverflowStandsInTheCorner)
{
    const FixedRect rect = rectOf(0, 0, 100, 20);
    WidgetAppearanceContext appearance{&rect, 0, cosDocument};
    appearance.drawExistingAppearance(newForm("0 0 10 10 re f", "[0 0 100 20]", "[1 0 0 1 0 0]"));
    appearance.drawOverflowIndicator(fixedFromInt(10), fixedOne);
    show(appearance.finish(), rect);
    const PagePicture page{save()};
    // The right half alone, since the existing appearance has ink at the left.
    const PagePicture::Box mark = page.inkIn({50, 0, 100, 20});
    // The mark is 10 points wide and ends about 1 point, its inset, before the right edge.
    EXPECT_NEAR(mark.left, 89.08, 0.3);
    EXPECT_NEAR(mark.top, 10.92, 0.3);
    EXPECT_NEAR(mark.right, 99.08, 0.3);
    // The existing appearance was drawn as well, not replaced by the mark.
    EXPECT_LT(page.at(5, 5), 50);
}

// Fails at the n-th entry that is put into a dictionary.
class FailingCos {
public:
    // Swaps the table for a copy in which one routine is replaced. The state is static, so one
    // object at a time may exist.
    explicit FailingCos(int n)
    {
        callsLeft = n;
        original = CosTable::routines;
        routines_.assign(original, original + 56);
        // A routine in the table is a plain function pointer, so the lambda can't capture anything
        // and uses the static members.
        routines_[Cos.putDictEntry.number]
            = reinterpret_cast<TableRoutine>(+[](CosObj dictionary, Atom key, CosObj value) {
                  // With n = 2 two entries go through and the third fails, which leaves -1. Later
                  // calls go through again, and hasFailed stays true.
                  if (callsLeft-- == 0)
                      raiseHostError(errOutOfMemory);
                  using Put = decltype(Cos.putDictEntry)::Routine;
                  // Calls the saved table. Going through Cos would come back to this function.
                  reinterpret_cast<Put>(original[Cos.putDictEntry.number])(dictionary, key, value);
              });
        CosTable::routines = routines_.data();
    }
    // Puts the table back before routines_ is freed, as the body of a destructor runs before its
    // members go.
    ~FailingCos() { CosTable::routines = original; }

    bool hasFailed() const { return callsLeft < 0; }

private:
    static inline HostTable original = nullptr;
    static inline int callsLeft = 0;
    std::vector<TableRoutine> routines_;
};

TEST_F(WidgetAppearanceTest, AHostThatFailsGivesNoHalfAppearance)
{
    const FixedRect rect = rectOf(0, 0, 100, 20);
    const TextAttributes attributes = attributesOf("/Helv 12 Tf 0 g");
    const TextEditAttrs attrs = textAttrs("/Helv 12 Tf 0 g", TextEditAttrs::left);
    const CosObj old = newForm("/Tx BMC EMC", "[0 0 100 20]", "[1 0 0 1 0 0]");
    const CosObj resources = GetZazoFormDefaultResources(cosDocument);
    for (const bool merges : {false, true}) {
        bool hasFailed = true;
        // Each turn lets one more entry succeed, so each place where a dictionary is filled fails
        // once. The loop ends with the first turn in which nothing fails.
        for (int n = 0; hasFailed; ++n) {
            WidgetAppearanceContext appearance{&rect, 0, cosDocument};
            appearance.beginVariableText();
            appearance.drawSingleLineText({}, attrs, text("H"));
            appearance.endVariableText();
            CosObj form = nullptr;
            {
                // Lives for this block alone: the drawing before it and the checks after it use
                // the real table.
                const FailingCos cos{n};
                form = merges ? ReplaceVariableText(appearance, old, attributes, resources)
                              : appearance.finish();
                hasFailed = cos.hasFailed();
            }
            // A failure has to give the null object, never a form that lacks a part. Without a
            // failure the form is there with its resources.
            ASSERT_TRUE(
                hasFailed ? IsNull(form) : IsDict(Cos.getDictEntry(form, "Resources"_atom)));
            // Keeps the loop from running forever should each turn fail.
            ASSERT_LT(n, 100);
        }
    }
}

}
