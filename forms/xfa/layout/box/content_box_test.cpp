/*
 * Builds small forms from XML strings, lays out a field or draw of each and compares what comes
 * out with numbers in points. Many expectations are what Boxes::print gives: the size of the box,
 * then place and size of its content and, where it has one, of its caption. Several tests change
 * the size of a box and set it back, because the layout must depend on the present size and not on
 * the way to it. Others cut a text into pieces that have to add up to the whole, or follow a
 * laid-out text as it is made, let go and made anew.
 */
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <cmath>

using namespace XFATesting;

namespace {

using ContentBoxes = pellumo::PluginTest;

// The order is left, top, right, bottom in every call, and the result is a complete margin element
// in points.
std::string insets(int left, int top, int right, int bottom)
{
    const auto inset = [](const char* side, int length) {
        return std::string(side) + "Inset='" + std::to_string(length) + "pt' ";
    };
    return "<margin " + inset("left", left) + inset("top", top) + inset("right", right)
        + inset("bottom", bottom) + "/>";
}

const std::string font = "<font typeface='Liberation Sans' size='10pt'/>";

// With different margins on all sides, around each part.
std::string textField(const std::string& attributes, const std::string& placement,
    const std::string& text = "x", const std::string& reserve = "reserve='40pt'")
{
    // Going left, top, right, bottom, the field has the insets 1 to 4, the caption 5 to 8 and the
    // widget 9 to 12. As no number comes twice, a side that is mixed up or left out changes the
    // expected rectangles.
    return "<field name='f' " + attributes + "><ui><textEdit multiLine='1'>" + insets(9, 10, 11, 12)
        + "</textEdit></ui>" + font + insets(1, 2, 3, 4) + "<caption placement='" + placement + "' "
        + reserve + ">" + font + insets(5, 6, 7, 8)
        + "<para vAlign='middle'/><value><text>Cap</text></value></caption><value><text>" + text
        + "</text></value></field>";
}

}

TEST_F(ContentBoxes, ATextStandsBesideItsCaptionInsideAllMargins)
{
    // For a caption on the left, the content begins at 1 + 40 + 9 = 50 and 2 + 10 = 12. It is 150
    // - 50 - 11 - 3 = 86 wide and 80 - 12 - 12 - 4 = 52 high. The caption's 40pt include its own
    // insets, which leaves 40 - 5 - 7 = 28. A quarter turn swaps the axes: at 90 degrees the
    // content's top is 150 - 50 - 86 = 14. An angle such as 30 leaves the rectangles as they are
    // without a turn.
    for (const auto& [placement, turn, expected] : {
             std::tuple{"left", "0", "150x80 | 50,12 86x52 | 6,8 28x60"},
             {"right", "0", "150x80 | 10,12 86x52 | 112,8 28x60"},
             {"top", "0", "150x80 | 10,52 126x12 | 6,8 134x26"},
             {"bottom", "0", "150x80 | 10,12 126x12 | 6,42 134x26"},
             {"left", "90", "80x150 | 12,14 52x86 | 8,116 60x28"},
             {"left", "180", "150x80 | 14,16 86x52 | 116,12 28x60"},
             {"left", "270", "80x150 | 16,50 52x86 | 12,6 60x28"},
             {"left", "30", "150x80 | 50,12 86x52 | 6,8 28x60"},
             {"top", "90", "80x150 | 52,14 12x126 | 8,10 26x134"},
         }) {
        Boxes form(textField(std::string("w='150pt' h='80pt' rotate='") + turn + "'", placement));
        const XFABoxModel box = form.make("f");
        EXPECT_EQ(form.print(box), expected) << placement << turn;

        // It may change its size as often as it likes.
        const xqMeasurement width = box->getWidth(), height = box->getHeight();
        // The sizes in between differ from the first one in both directions, so a part that kept
        // its place from an earlier size would show in the second print.
        box->setWidth(points(300));
        box->setSize(points(200), points(250));
        EXPECT_EQ(box->getWidth(), points(200));
        EXPECT_EQ(box->getHeight(), points(250));
        box->setSize(width, height);
        EXPECT_EQ(form.print(box), expected) << placement << turn;
    }
}

TEST_F(ContentBoxes, WhatIsDrawnAnewHasAllOfATextAtAnOddAngle)
{
    Boxes form(
        "<draw name='f' w='100pt' h='20pt' rotate='45'><value><text>x</text></value></draw>");
    // The far end of the upper edge rises by 100 * sin 45 = 70.7 above the box. The extent takes
    // in the upright box, too, which is 100 wide and 20 high, and so it is 70.7 + 20 = 90.7 high.
    EXPECT_EQ(Boxes::print(form.make("f")->getInflatedExtent()), "0,-70.7 100x90.7");
}

TEST_F(ContentBoxes, ATextGrowsBetweenItsBounds)
{
    const std::string words = "One two three four five six seven eight nine ten.";
    // Without bounds, the height is the line's 11.2 and the insets above and below it: 2 + 10 +
    // 11.2 + 12 + 4 = 39.2. With a width of 120pt, 120 - 40.3 - 14 = 65.7 are left for the text,
    // which then takes four lines of 50.7 in all. A maximum height of 60pt leaves the content 60 -
    // 12 - 16 = 32, however long the text is.
    for (const auto& [attributes, placement, text, expected] : {
             std::tuple{"", "left", words, "265.6x39.2 | 40.3,12 211.2x11.2 | 6,8 18.3x19.2"},
             {"minW='20pt' minH='10pt'", "top", words,
                 "235.2x64.3 | 10,37.2 211.2x11.2 | 6,8 219.2x11.2"},
             {"maxW='100pt' maxH='60pt'", "left", words, "97.7x60 | 40.3,12 43.4x32 | 6,8 18.3x40"},
             {"w='120pt'", "left", words, "120x78.7 | 40.3,12 65.7x50.7 | 6,8 18.3x58.7"},
             {"minW='200pt' minH='100pt'", "left", std::string("ab"),
                 "200x100 | 40.3,12 145.7x72 | 6,8 18.3x80"},
         }) {
        // With no reserve the caption is as wide as its text. Its 18.3 and the insets put the
        // content at 1 + 5 + 18.3 + 7 + 9 = 40.3.
        Boxes form(textField(attributes, placement, text, ""));
        EXPECT_EQ(form.print(form.make("f")), expected) << attributes;
    }
}

TEST_F(ContentBoxes, AnIndentedTextHasRoomForItsIndent)
{
    for (const std::string indent : {"marginLeft", "marginRight", "textIndent"}) {
        // A fixed line height of 12pt lets the height count the lines: 12 is one line and 24 are
        // two.
        Boxes form("<draw name='f'>" + font + "<para lineHeight='12pt' " + indent
            + "='20pt'/><value><text>Two words</text></value></draw>");
        const XFABoxModel box = form.make("f");
        const xqMeasurement width = box->getWidth();
        EXPECT_EQ(box->getHeight(), points(12)) << indent;
        // Setting the width that was just measured must not break the line. That would happen if
        // the measured width left out the indent or lost a fraction.
        box->setWidth(width);
        EXPECT_EQ(box->getHeight(), points(12)) << indent;
        box->setWidth(width - points(10)); // as wide as the words alone
        EXPECT_EQ(box->getHeight(), points(24)) << indent;

        const auto widthBeside = [](const std::string& para) {
            Boxes captioned("<field name='f'><caption>" + font + para
                + "<value><text>Cap</text></value></caption></field>");
            return captioned.make("f")->getWidth().toUnits(MeasureUnit::point);
        };
        // The field states no width, so the 20pt by which its caption is indented have to turn up
        // in the width of the whole field.
        EXPECT_NEAR(widthBeside("<para " + indent + "='20pt'/>"), widthBeside("") + 20, 0.1);
    }
}

// One that states its height scrolls.
TEST_F(ContentBoxes, ListsAndDropDownsHaveRoomForWhatTheyShow)
{
    const auto heightOf = [](const std::string& open, const std::string& attributes, int items) {
        std::string texts;
        for (int i = 0; i < items; ++i)
            texts += "<text>x</text>";
        Boxes form("<field name='f' w='50pt' " + attributes + "><ui><choiceList open='" + open
            + "'><margin/></choiceList></ui>" + font + "<para lineHeight='12pt'/><items>" + texts
            + "</items></field>");
        return std::lround(form.make("f")->getHeight().toUnits(MeasureUnit::point));
    };
    // A drop-down shows one line, whatever number of items it has. An open list has a line for
    // each item, 3 * 12 = 36, but at least one when it is empty and no more than 20, which are
    // 240pt. Bounds and a stated height come before that.
    EXPECT_EQ(heightOf("onEntry", "", 3), 12);
    EXPECT_EQ(heightOf("onEntry", "minH='30pt'", 3), 30);
    EXPECT_EQ(heightOf("always", "", 3), 36);
    EXPECT_EQ(heightOf("multiSelect", "", 0), 12);
    EXPECT_EQ(heightOf("always", "", 1000), 240);
    EXPECT_EQ(heightOf("always", "maxH='30pt'", 1000), 30);
    EXPECT_EQ(heightOf("always", "h='30pt'", 3), 30);

    // Whatever is chosen.
    const auto widthOf = [](const std::string& value) {
        Boxes form("<field name='f'><ui><choiceList/></ui>" + font + "<value><text>" + value
            + "</text></value><items><text>I</text><text>Wide item</text></items></field>");
        return std::lround(form.make("f")->getWidth().toUnits(MeasureUnit::point));
    };
    EXPECT_EQ(widthOf("I"), widthOf("Wide item"));
    // Equal widths would also come out if both fields were measured by the short item, so the
    // width has to hold the long one as well.
    EXPECT_GT(widthOf("I"), 45);
}

TEST_F(ContentBoxes, ATextGoesToItsTabStops)
{
    for (const std::string element : {"draw", "field"}) {
        Boxes form("<" + element + " name='d' h='20pt'>" + font
            + "<para tabStops='right 100pt'/><value><text>a&#9;b</text></value></" + element + ">");
        // The stop is a right one: the text after the tab ends at 100pt instead of beginning
        // there, so the letter adds nothing to the width.
        EXPECT_EQ(std::lround(form.make("d")->getWidth().toUnits(MeasureUnit::point)), 100)
            << element;
    }
}

// Where a widget can't grow, the distance from its border gives way to lines that it can hold.
TEST_F(ContentBoxes, NoLineIsCutOffForADistanceFromTheBorder)
{
    const auto field = [](int height, const std::string& widget, const std::string& margin) {
        return "<field name='f' w='100pt' h='" + std::to_string(height) + "pt'><ui><textEdit "
            + widget + "><border><edge stroke='lowered' thickness='0.5pt'/></border>" + margin
            + "</textEdit></ui>" + font + "<caption reserve='20pt'>" + font
            + "<value><text>C</text></value></caption></field>";
    };
    // By default the content keeps 4.5pt above and 2pt below. In 14pt that would leave 7.5 for a
    // line of 11.2, so the distances shrink to share the 2.8 that remain. In 11pt they go
    // altogether. Two lines need 24.3: a height of 30 leaves 5.7 for both distances, 3.9 of them
    // above. In 38pt they stay whole, and so does a stated inset of 5pt where the widget has
    // several lines.
    for (const auto& [content, expected] : {
             std::pair{field(18, "", "<margin/>"), "100x18 | 22,4.5 76x11.5 | 0,4.5 20x11.5"},
             {field(14, "", "<margin/>"), "100x14 | 22,2 76x11.2 | 0,2 20x11.2"},
             {field(11, "", "<margin/>"), "100x11 | 22,0 76x11 | 0,0 20x11"},
             {field(14, "", "<margin topInset='5pt'/>"), "100x14 | 22,2 76x11.2 | 0,2 20x11.2"},
             {field(30, "multiLine='1'", "<margin/>"), "100x30 | 22,3.9 76x24.3 | 0,3.9 20x24.3"},
             {field(38, "multiLine='1'", "<margin/>"), "100x38 | 22,4.5 76x31.5 | 0,4.5 20x31.5"},
             {field(30, "multiLine='1'", "<margin topInset='5pt'/>"),
                 "100x30 | 22,5 76x23 | 0,5 20x23"},
         }) {
        Boxes form(content);
        const XFABoxModel box = form.make("f");
        EXPECT_EQ(form.print(box), expected) << content;
        const xqMeasurement height = box->getHeight();
        // In a higher box the distances have to come back, and going down again must give the same
        // numbers. This fails if margins that were made smaller are taken for the given ones.
        box->setSize(points(100), points(100));
        EXPECT_GT(box->getWidgetMargins().top, points(4)) << content;
        box->setSize(points(100), height);
        EXPECT_EQ(form.print(box), expected) << content;
    }
}

// The lines that a page has no more room for go on with the next piece.
TEST_F(ContentBoxes, APieceShowsWhatTheOneBeforeLeaves)
{
    std::string text;
    for (int i = 0; i < 100; ++i)
        text += "w" + std::to_string(i) + " ";
    for (const std::string placement : {"left", "right", "top", "bottom"}) {
        Boxes form(textField("w='150pt'", placement, text));
        XFABoxModel box = form.make("f");
        const xqMeasurement whole = box->getHeight();
        // The object itself becomes the upper piece when it is cut, and split returns the rest.
        // This one is therefore the first piece once the loop is done.
        const XFABoxModel first = box;
        std::string joined;
        xqMeasurement sum;
        int captions = 0, count = 0;
        for (XFABoxModel rest = box; rest; ++count) {
            box = rest;
            // For a rest that is less than 95pt high there is no split height. It is 0 then, for
            // which split returns null, and this ends the loop.
            rest = box->split(box.as<XFABoxModelContentImpl>()->getSplitHeight(points(95)));
            EXPECT_LE(box->getHeight(), points(95));
            joined += box.getFormattedText("plain").view();
            sum += box->getHeight();
            captions += box->hasCaption();
        }
        EXPECT_GT(count, 3) << placement;
        EXPECT_EQ(joined, text) << placement;
        // The sum is compared exactly: no margin may count twice at a cut, and no line may get
        // lost or be shown in two pieces.
        EXPECT_EQ(sum, whole) << placement;
        // A caption above or below the text stands in a single piece, while one beside it goes on
        // through all of them. One below has moved on from the first piece, whose caption text is
        // empty then.
        EXPECT_EQ(captions, placement == "top" || placement == "bottom" ? 1 : count) << placement;
        EXPECT_EQ(first->getCaptionText("plain"), placement == "bottom" ? "" : "Cap") << placement;
        EXPECT_TRUE(first->isSplitPiece());
        // A full relayout makes the first piece whole again, with the caption and the complete
        // text, though other pieces were cut from it.
        first->relayoutGrowable(true);
        EXPECT_EQ(form.print(first), form.print(form.make("f"))) << placement;
        EXPECT_EQ(first.getFormattedText("plain").view(), text);
    }
}

// Forms with a hundred thousand fields are read one by one, and none keeps its laid-out text.
TEST_F(ContentBoxes, ATextThatWasReadGoesWithTheNextOnes)
{
    Boxes form(textField("w='150pt'", "left", "text"));
    const auto read = [&](xqTextPosn& start) {
        const XFABoxModel box = form.make("f");
        xqTextPosn end;
        EXPECT_TRUE(box.getTextRange(start, end));
        return box;
    };
    xqTextPosn start;
    const XFABoxModel first = read(start);
    EXPECT_NE(start.getStream(), nullptr);
    // The boxes are kept, so a text that goes does so because others were read, and not because
    // its box was destroyed.
    std::vector<XFABoxModel> others;
    for (int i = 0; i < 100; ++i) {
        xqTextPosn other;
        others.push_back(read(other));
    }
    // A position loses its stream when the text it points into goes. Whoever holds one can tell by
    // this that it is no longer valid, while the box makes its text anew for the next reader.
    EXPECT_EQ(start.getStream(), nullptr);
    EXPECT_EQ(first.getFormattedText("plain"), "text");
}

// A draw whose template says how its author's program had laid it out isn't measured again.
TEST_F(ContentBoxes, WhatTheTemplateBringsIsTaken)
{
    const auto draw = [](const char* attributes, const char* bounds) {
        return "<draw name='d' w='100pt' h='20pt' " + std::string(attributes)
            + "><?renderCache.bounds " + bounds
            + "?><value><text>A text that is longer than that</text></value></draw>";
    };
    // The first two bounds are the size in thousandths of a point, 96000 by 16000 for 96x16, and
    // 2000 gives the offset of 2. For a draw that is turned by 90 degrees the sides are swapped,
    // and the origin moves by the content's width of 96. A negative width counts as 0.
    for (const auto& [content, expected, origin] : {
             std::tuple{draw("", "96000 16000 0 0 2000 2000 0 0"), "100x20 | 2,2 96x16", 0},
             {draw("rotate='90'", "96000 16000 0 0 2000 2000 0 0"), "20x100 | 2,2 16x96", -96},
             {draw("", "-5 16000"), "100x20 | 0,0 0x16", 0},
         }) {
        Boxes form(content);
        const XFABoxModel box = CreateXFABoxModel(form.at("d"), form.env, true);
        EXPECT_EQ(form.print(box), expected) << content;
        EXPECT_EQ(box->getContentOrigin().y, points(origin)) << content;
        EXPECT_TRUE(box->hasRenderedContent());
        EXPECT_FALSE(box.hasText());
    }
    Boxes form("<field name='f' w='5pt' h='5pt'><ui><textEdit/></ui><renderAs><svg "
               "xmlns='http://www.w3.org/2000/svg' width='200pt' height='20pt'><g "
               "transform='translate(3000 4000)' width='50000' height='10000'/></svg></renderAs>"
               "<value><text>x</text></value></field>");
    const XFABoxModel box = CreateXFABoxModel(form.at("f"), form.env, true);
    // The size of the picture takes the place of the 5pt that the field states. Unlike the draws
    // above, the field still gives its text.
    EXPECT_EQ(form.print(box).substr(0, 6), "200x20");
    EXPECT_EQ(box.getFormattedText("plain"), "x");
}
