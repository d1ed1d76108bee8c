/*
 * Draws text through the layout and checks it in three ways: by the ink on a picture of the saved
 * page, by the operators in the content, and by the extents and carets that the layout reports.
 * The fixture's draw() wraps paragraphs in a body, draws them into a rectangle of 200 by 200,
 * shows the result on the page and also returns its content. A test that measures ink therefore
 * calls draw() first and makes its picture from save() afterwards.
 */
#include "forms/appearance/testing.h"
#include "forms/host/values/text.h"
#include "forms/ui/textedit/services/layout_context.h"

#include <gmock/gmock.h>

namespace {

using ::testing::HasSubstr;

class TextLayoutTest : public AppearanceTest {
protected:
    // 13.872 for text of size 12. inkOfLine() relies on it, so its lines are right only while the
    // whole text has that size and a font of this line height.
    static constexpr double lineHeight = 12 * 1.156;
    static constexpr FixedRect rect = rectOf(0, 0, 200, 200);

    static TextEditAttrs attrs(const char* font, int size)
    {
        TextEditAttrs attrs;
        attrs.fontName = OwnedText{CAS::Text::fromBytes(font).release()};
        attrs.fontSize = fixedFromInt(size);
        attrs.color.set(ColorSpec::gray, 0);
        return attrs;
    }

    // Draws into the rectangle; the content.
    std::string draw(const std::string& paragraphs, TextEditAttrs style)
    {
        WidgetAppearanceContext appearance{&rect, 0, cosDocument};
        appearance.drawRichText(unicode("<body>" + paragraphs + "</body>"), style, {}, true);
        show(appearance.finish(), rect);
        return appearance.getWriter().getContent();
    }
    static FormString unicode(const std::string& text)
    {
        CAS::Text host;
        host.setFromUTF8(text);
        return FormStringFromText(host.handle());
    }

    static PagePicture::Box inkOfLine(const PagePicture& page, int line)
    {
        const double top = 200 - line * lineHeight;
        return page.inkIn({0, top - lineHeight, 200, top});
    }
};

TEST_F(TextLayoutTest, ParagraphsStandWhereTheyWant)
{
    // Seven lines come of this: one centred, two empty, one at the right, one at the left, and a
    // justified paragraph that takes two. Three of its long words with their spaces need about
    // 215, more than the 200 there are, so the third wraps.
    draw("<p style=\"text-align:center\">HH</p><p/><p/>"
         "<p style=\"text-align:right;font-weight:bold\">HH</p><p>HH</p>"
         "<p style=\"text-align:justify\">HHHHHHHH HHHHHHHH HHHHHHHH HH</p>",
        attrs("Helvetica,sans-serif", 12));
    const PagePicture page{save()};
    const auto expectLine = [&](int line, double left, double right) {
        const PagePicture::Box ink = inkOfLine(page, line);
        EXPECT_NEAR(ink.left, left, 0.7) << line;
        EXPECT_NEAR(ink.right, right, 0.7) << line;
    };
    // Two letters are 17.34 wide, so the centred pair has ink from 92.23 to 107.77.
    constexpr double width = 2 * 8.67, beside = 0.9; // an H has some space around it
    expectLine(0, 100 - width / 2 + beside, 100 + width / 2 - beside);
    // A line without ink gives a box whose left edge lies beyond its right one.
    for (const int blank : {1, 2})
        EXPECT_GT(inkOfLine(page, blank).left, inkOfLine(page, blank).right);
    expectLine(3, 200 - width + beside, 200 - beside);
    expectLine(4, beside, width - beside);
    // The first line of the justified paragraph is stretched to both edges; the last one keeps its
    // natural width and ends at 89.13.
    expectLine(5, beside, 200 - beside);
    expectLine(6, beside, 8 * 8.67 + 3.33 + width - beside);
}

TEST_F(TextLayoutTest, EveryRunHasItsOwnLook)
{
    TextEditAttrs style = attrs("Times", 12);
    style.bold = true;
    // The style is bold, and each run changes only what it names: b turns the weight off, c adds
    // italics to it, and e is set at 0.66 of 12, which is 7.92. The last span mixes scripts, so
    // one named font has to give way to others within it.
    const std::string content
        = draw("<p>a<span style=\"color:#ff0000;font-size:24pt;font-weight:normal\">b</span>"
               "<i>c</i><span style=\"font-family:Courier\">d</span><sup>e</sup>"
               "<span style=\"font-family:'Courier New'\">\xD0\x96 \xE6\x97\xA5 "
               "f\xF0\x9F\x98\x80g</span></p>",
            style);
    // The order of the runs is not checked. The character between f and g takes two UTF-16 units
    // but has to come out as the single code \200.
    for (const char* run :
        {"0 g\n/TiBo 12 Tf\n", "1 0 0 rg\n/TiRo 24 Tf\n", "/TiBI 12 Tf\n", "/CoBo 12 Tf\n",
            "/TiBo 7.92 Tf\n", "/DejaVuSansMono-Bold-1 12 Tf\n", "/KaGo 12 Tf\n", "(f\\200g) Tj"})
        EXPECT_THAT(content, HasSubstr(run));
}

TEST_F(TextLayoutTest, LinesAreDrawnUnderTextAndThroughIt)
{
    TextEditAttrs style = attrs("Helvetica", 12);
    // Expected rectangles for two words: a line under everything is one, a line under words is one
    // for each, and double lines take twice as many. In the last case 4 lie under the words and 3
    // belong to the line through them.
    for (const auto& [underline, lineThrough, rules] :
        std::initializer_list<std::tuple<TextEditAttrs::Underline, int, int>>{
            {TextEditAttrs::noUnderline, 0, 0},
            {TextEditAttrs::underlineAll, 0, 1},
            {TextEditAttrs::underlineWords, 0, 2},
            {TextEditAttrs::doubleUnderlineAll, 0, 2},
            {TextEditAttrs::doubleUnderlineWords, 1, 4 + 3},
        }) {
        style.underline = underline;
        style.lineThrough = static_cast<std::uint8_t>(lineThrough);
        const std::string content = draw("<p>two words</p>", style);
        int count = 0;
        // Each rule is a rectangle that is filled at once, so this pair of operators is counted in
        // place of the rules.
        for (std::size_t i = content.find(" re\nf"); i != content.npos;
             i = content.find(" re\nf", i + 1))
            ++count;
        EXPECT_EQ(count, rules) << int{underline};
    }
}

TEST_F(TextLayoutTest, TextOfTwoDirectionsIsReadFromBothSides)
{
    // alef, a word in Latin letters, and bet in brackets
    const std::string content = draw("<p>\xD7\x90 abc (\xD7\x91)</p>", attrs("DejaVuSans", 12));
    std::string shown;
    // Collects what stands between the brackets of each shown string, in the order of drawing. The
    // search goes back from the closing end to the nearest line that opens a string; the 2 skips
    // the line break and the bracket.
    for (std::size_t end = 0; (end = content.find(") Tj", end + 1)) != content.npos;)
        shown += content.substr(content.rfind("\n(", end) + 2, end - content.rfind("\n(", end) - 2);
    // The paragraph reads from the right, so its end is drawn first, at the left, while abc keeps
    // its own order. The brackets are mirrored: the closing one of the text is drawn as \050, an
    // opening one.
    EXPECT_EQ(shown, "\\050\\322\\051 abc \\200");
}

TEST_F(TextLayoutTest, CaretsFollowLettersThatBecomeOne)
{
    PLTSLayoutContext layout{cosDocument, false};
    layout.setStyle(attrs("Helvetica", 12));
    CAS::Text text;
    text.setFromUnicode(u"\u0644\u0627\u0644"); // lam and alef have a sign of their own
    layout.fill(text.handle(), rect.right, rect.top, true);
    // Three letters have four carets, one before each and one after the last.
    Fixed places[4];
    for (std::size_t i = 0; i < 4; ++i)
        places[i] = layout.getCaret(i, rect).left;
    EXPECT_LT(places[0], places[1]);
    // Position 1 is inside the joined sign, between lam and alef. It has no place of its own and
    // shares the one after the sign.
    EXPECT_EQ(places[1], places[2]);
    EXPECT_LT(places[2], places[3]);
    EXPECT_EQ(layout.getCaret(3, rect).top, layout.getCaret(0, rect).top);
}

TEST_F(TextLayoutTest, TextsOfAnyLengthAreLaidOut)
{
    // One word without a space: on several lines it can grow in height only if it is broken
    // inside.
    const std::string words(50000, 'W');
    std::string lines;
    for (int i = 0; i < 5000; ++i)
        lines += "line\r";
    for (const int size : {0, 12})
        for (const auto& [text, multiline] :
            {std::pair{words, false}, {words, true}, {lines, true}}) {
            WidgetAppearanceContext appearance{&rect, 0, cosDocument};
            TextEditAttrs style = attrs("Helvetica", size);
            FixedRect extent;
            if (multiline)
                appearance.drawMultiLineText({}, style, unicode(text), &extent);
            else
                appearance.drawSingleLineText({}, style, unicode(text), &extent);
            // 5000 lines of size 12 would be about 69360 high. The bound is far lower and only
            // asks that long text gives a large extent, not one that has wrapped round or
            // collapsed.
            EXPECT_GT(multiline ? extent.top : extent.right, fixedFromInt(4000));
        }
}

}
