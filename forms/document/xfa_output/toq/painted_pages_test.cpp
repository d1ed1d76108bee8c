/*
 * Paints small forms and compares single pixels, or prints them to PDF and reads the result with
 * command-line tools. PaintedForm wraps a fragment of form XML; paint takes the pixels per point,
 * one if left out, and print writes a file. Contents begin 10 points from the top left, so a draw
 * at y='40pt' painted at 2 has its top at pixel 100. colorsAt gives one hexadecimal digit each for
 * red, green and blue, with a space after every colour.
 */
#include "forms/document/xfa_output/toq/testing.h"
#include "forms/engine/base/base64.h"
#include "forms/xfa/layout/box/testing.h"

#include "pellumo/testing/workbench.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using testing::HasSubstr;
using testing::Not;

namespace {

using XFAPainting = pellumo::PluginTest;

std::string drawAt(const std::string& place, const std::string& rest)
{
    return "<draw w='60pt' h='40pt' " + place + "><value>" + rest + "</value></draw>";
}

}

TEST_F(XFAPainting, TextsAndShapesStandWhereTheLayoutHasThem)
{
    PaintedForm form("<field name='f' w='100pt' h='20pt'><ui><textEdit/></ui>"
                     "<value><text>Anna</text></value></field>"
        + drawAt("y='40pt'",
            "<rectangle><fill><color value='255,0,0'/><linear><color value='0,0,255'/></linear>"
            "</fill></rectangle>")
        + drawAt(
            "y='90pt'", "<arc><edge presence='hidden'/><fill><color value='0,255,0'/></fill></arc>")
        + drawAt("x='100pt' y='140pt' rotate='90'", "<text>Up</text>"));
    const pellumo::Picture picture{form.paint(2)};
    // The rectangle covers 20 to 140 across and 100 to 180 down, so 22 and 138 lie at the two ends
    // of the gradient. The ellipse fills the middle of its box at 80, 240 but not the corner at
    // 24, 204.
    EXPECT_EQ(picture.colorsAt({{22, 120}, {138, 120}, {80, 240}, {24, 204}}), "f00 00f 0f0 fff ");

    // Takes points and counts the pixels that are wholly black; lighter ones at the edges of
    // letters don't count.
    const auto inkIn = [&](int left, int top, int right, int bottom) {
        int dark = 0;
        for (int y = 2 * top; y < 2 * bottom; ++y)
            for (int x = 2 * left; x < 2 * right; ++x)
                dark += picture.colorsAt({{x, y}}) == "000 ";
        return dark;
    };
    EXPECT_GT(inkIn(10, 10, 40, 25), 10);
    EXPECT_EQ(inkIn(45, 10, 110, 30), 0);
    // The last text turns about its corner at 110, 150, so its letters must stand above that.
    EXPECT_GT(inkIn(110, 130, 125, 150), 10) << "it reads upwards";
}

TEST_F(XFAPainting, ATextThatIsHigherThanItsBoxIsWhole)
{
    PaintedForm form("<draw w='60pt' h='12pt'><font typeface='DejaVu Sans' size='40pt'/>"
                     "<value><text>I</text></value></draw>");
    // The box ends at 22, and the pixel at 40 is far below it: a clip to the box would leave it
    // white.
    EXPECT_EQ(pellumo::Picture{form.paint()}.colorsAt({{16, 40}}), "000 ");
}

// The colours are those that rsvg-convert gives the same shapes, on both sides of their outlines.
TEST_F(XFAPainting, ShapesLookAsInSVG)
{
    const auto draw = [](const std::string& place, const std::string& shape) {
        return "<draw h='30pt' " + place + "><value>" + shape + "</value></draw>";
    };
    const std::string corner = "<edge thickness='2pt'/><corner thickness='2pt' radius='8pt' ";
    const std::string plain
        = "<rectangle><edge presence='hidden'/><fill><color value='255,255,0'/>";
    PaintedForm form(draw("x='5pt' y='5pt' w='50pt'",
                         "<rectangle>" + corner
                             + "join='round'/><fill><color value='255,200,0'/></fill></rectangle>")
        + draw("x='65pt' y='5pt' w='50pt'",
            "<rectangle hand='right'><edge thickness='3pt'><color value='0,0,200'/></edge>"
            "<edge thickness='1pt'/></rectangle>")
        + draw("x='125pt' y='5pt' w='40pt'",
            "<rectangle>" + corner
                + "join='round' inverted='1'/><fill><color value='0,200,0'/></fill></rectangle>")
        + draw("x='120pt' y='50pt' w='50pt'",
            "<line slope='/'><edge thickness='3pt' cap='round'/></line>")
        + draw("x='75pt' y='100pt' w='40pt'",
            plain + "<radial type='toEdge'><color value='0,0,255'/></radial></fill></rectangle>"));
    const pellumo::Picture picture{form.paint(4)};
    EXPECT_EQ(picture.colorsAt({{62, 62}, {70, 70}, {75, 75}}), "fff 000 fc0 ") << "round";
    // The box begins at 300 and, as hand is right, its sides lie inside it. The left one, 4 pixels
    // wide, holds 301, and the blue top shows beside it at 305. The right one holds 498 but not
    // 490.
    EXPECT_EQ(picture.colorsAt({{301, 66}, {305, 66}, {490, 100}, {498, 100}}), "000 00c fff 000 ");
    // An inverted corner has its centre on the corner of the box, at 540, 60. The distances are
    // 25, 34 and about 37, so here the near side is blank and the far side filled.
    EXPECT_EQ(picture.colorsAt({{560, 75}, {556, 90}, {566, 86}}), "fff 000 0c0 ") << "inverted";
    // The line runs from 520, 360 to 720, 240, through 620, 300. Ten pixels below that is about
    // 8.6 from its middle, more than half the width of 12.
    EXPECT_EQ(picture.colorsAt({{520, 360}, {620, 300}, {620, 310}}), "000 000 fff ") << "line";
    // The centre is 420, 500 and the radius hypot(80, 60) = 100. At 55 pixels the mix is 55 parts
    // blue to 45 yellow, which gives 778; at 93 it is nearly blue.
    EXPECT_EQ(picture.colorsAt({{420, 500}, {420, 445}, {345, 445}}), "ff0 778 11e ") << "radial";
}

TEST_F(XFAPainting, WhatStatesNoSizeAndNoFillCanBeSeenAllTheSame)
{
    PaintedForm form(
        "<subform w='180pt' h='100pt'><border><edge presence='hidden'/><fill>"
        "<color value='255,255,0'/></fill></border>"
        "<field x='10pt' y='10pt' w='40pt' h='40pt'><ui><checkButton shape='round' size='40pt'>"
        "<border><edge/></border></checkButton></ui></field>"
        "<field x='60pt' y='10pt' w='100pt' h='30pt'><ui><button/></ui><caption>"
        "<font size='0pt'/><value><text>HHHHHH</text></value></caption></field></subform>");
    const pellumo::Picture picture{form.paint()};
    // The round button is white inside though it states no fill; the second point is the yellow of
    // the subform round it.
    EXPECT_EQ(picture.colorsAt({{40, 40}, {15, 15}}), "fff ff0 ");
    int dark = 0;
    for (int x = 70; x < 170; ++x)
        for (int y = 20; y < 50; ++y)
            dark += picture.colorsAt({{x, y}}) != "ff0 ";
    // The loops cover the 100 by 30 pixels of the button, whose caption asks for size 0.
    EXPECT_GT(dark, 100);
}

// As in a written form, where the mark is that of a field.
TEST_F(XFAPainting, TheDotOfARadioButtonIsHalfAsLargeAsThat)
{
    // The insets leave 10 of the 40 points of width, yet the dot must keep its size.
    const std::string margin = "<margin leftInset='15pt' rightInset='15pt'/>";
    for (const std::string mark : {"circle", "default"})
        for (const std::string& more : {std::string(), margin}) {
            PaintedForm form("<exclGroup><field x='10pt' y='10pt' w='40pt' h='40pt'><ui>"
                             "<checkButton shape='round' size='40pt' mark='"
                + mark + "'>" + more
                + "</checkButton></ui><items><text>1</text></items><value><text>1</text></value>"
                  "</field></exclGroup>");
            const pellumo::Picture picture{form.paint()};
            // The centre is 40, 40 and the button's radius 20, so the dot's is 10: 8 away is black
            // in both directions, 11 and 12 away are white.
            EXPECT_EQ(picture.colorsAt({{40, 40}, {48, 40}, {51, 40}, {40, 32}, {40, 28}}),
                "000 000 fff 000 fff ")
                << mark << more;
        }
}

TEST_F(XFAPainting, AFieldShowsItsOtherPicture)
{
    const auto pictureOf = [](const std::string& file) {
        std::ifstream stream("forms/engine/graphics/images/testdata/" + file, std::ios::binary);
        return std::string(EncodeBase64((std::ostringstream() << stream.rdbuf()).str()).c_str());
    };
    const auto fieldWith = [&](const std::string& file) {
        return "<field name='f' w='100pt' h='80pt'><ui><imageEdit/></ui><value><image>"
            + pictureOf(file) + "</image></value></field>";
    };
    PaintedForm form(fieldWith("rgb.png"));
    // Painted once with the first picture, so that a picture held over from it would show in the
    // comparison below.
    form.paint();
    form.type("f", pictureOf("baseline.jpg"));
    form.layout->runLayout(true);
    EXPECT_EQ(form.paint(), PaintedForm(fieldWith("baseline.jpg")).paint());
}

TEST_F(XFAPainting, AListBoxShowsItsItemsWhateverItsValueIs)
{
    const auto listWith = [](const std::string& value, const std::string& more = {}) {
        return PaintedForm("<field name='f' w='100pt' h='80pt'><ui><choiceList open='always'/></ui>"
                           "<value>"
            + value + "</value>" + more
            + "<items><text>One</text><text>Two</text></items>"
              "<items save='1' presence='hidden'><text>1</text><text>2</text></items></field>")
            .paint();
    };
    // The value only picks the second item, so its type and maxChars must not change a pixel, and
    // the items start at the top even with vAlign middle.
    const std::string picture = listWith("<text>2</text>");
    EXPECT_EQ(listWith("<integer>2</integer>"), picture);
    EXPECT_EQ(listWith("<text maxChars='1'>2</text>"), picture);
    EXPECT_EQ(listWith("<text>2</text>", "<para vAlign='middle'/>"), picture) << "from the top";
}

TEST_F(XFAPainting, AChosenItemLeavesTheBorderOfItsListAlone)
{
    PaintedForm form("<field x='20pt' y='20pt' w='90pt' h='40pt'><ui><choiceList open='always'>"
                     "<border><edge thickness='4pt'><color value='255,0,0'/></edge></border>"
                     "</choiceList></ui><value><text>One</text></value>"
                     "<items><text>One</text><text>Two</text></items></field>");
    const pellumo::Picture picture(form.paint());
    // Both points lie right of the words, one in the first item and one in the second.
    EXPECT_NE(picture.colorsAt({{100, 36}}), picture.colorsAt({{100, 52}})) << "it stands out";
    // These lie in the left and the top border next to the chosen item, where its marking must not
    // reach.
    EXPECT_EQ(picture.colorsAt({{31, 36}, {70, 31}}), "f00 f00 ");
}

TEST_F(XFAPainting, BarcodesOnPaperCanBeRead)
{
    const pellumo::Workbench bench;
    const auto barcode
        = [](const std::string& type, const std::string& place, const std::string& value) {
              return "<field " + place + "><ui><barcode type='" + type + "'/></ui><value><text>"
                  + value + "</text></value></field>";
          };
    PaintedForm form(barcode("QRCode", "w='70pt' h='70pt'", "Anna 42")
        + barcode("code3Of9", "x='30pt' y='110pt' w='110pt' h='40pt'", "ABC12")
        + barcode("QRCode", "y='200pt' w='40pt' h='40pt'", ""));
    const auto resolver = makeRef<Resolver>();
    form.layout->getLayoutEnv().barcodeResolver = resolver.get();
    // The layout runs again because the resolver has only now been set.
    form.layout->runLayout(true);
    const pellumo::Picture picture{form.paint()};
    EXPECT_EQ(picture.colorsAt({{30, 230}}), "888 ") << "nothing to encode";
    form.print(bench.folder / "paper.pdf");
    bench.run("pdftoppm -r 200 -png -singlefile paper.pdf page");
    EXPECT_EQ(bench.run("ZXingReader -bytes -format QRCode page.png").output, "Anna 42");
    EXPECT_EQ(bench.run("ZXingReader -bytes -format Code39 page.png").output, "ABC12");
}

TEST_F(XFAPainting, PaperHasWordsThatCanBeFound)
{
    const pellumo::Workbench bench;
    PaintedForm form("<draw w='180pt' h='20pt'><font typeface='DejaVu Sans' size='10pt'/>"
                     "<value><text>office efficient</text></value></draw>"
                     "<draw y='30pt' w='180pt' h='20pt'><font typeface='Noto Naskh Arabic'/>"
                     "<value><text>\u0633\u0644\u0627\u0645</text></value></draw>"
                     "<draw y='60pt' w='180pt' h='20pt' relevant='-print'><value>"
                     "<text>screen</text></value></draw>"
                     "<draw y='90pt' w='180pt' h='20pt'><font typeface='Helvetica'/>"
                     "<value><text>5 \u20BD</text></value></draw>");
    form.print(bench.folder / "paper.pdf");
    const std::string words = bench.run("pdftotext -bbox paper.pdf -").output;
    EXPECT_THAT(words, HasSubstr("xMin=\"10.0")) << words;
    for (const char* word : {">office<", ">efficient<", ">\u20BD<"})
        EXPECT_THAT(words, HasSubstr(word));
    EXPECT_THAT(bench.run("pdftotext paper.pdf -").output, HasSubstr("\u0633\u0644\u0627\u0645"));
    EXPECT_THAT(words, Not(HasSubstr("screen")));
    // pdffonts has yes or no columns for embedding, subsetting and a Unicode map, so a single no
    // in them fails this.
    EXPECT_THAT(bench.run("pdffonts paper.pdf").output, Not(HasSubstr(" no "))) << "embedded";
}
