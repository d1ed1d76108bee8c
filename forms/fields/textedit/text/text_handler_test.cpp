/*
 * Checks the text handler and the helpers around it by putting text in and reading it back.
 * Content goes in as plain text, XHTML or spans and is compared as characters, as spans or by its
 * laid-out size. The fixture gives each test a fresh single-line block with a display, a 10-point
 * font and a box of 100 by 20 points, which the tests then change. The test of line ends works on
 * a stream and a text of its own instead.
 */
#include "forms/engine/text/styles/styles.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/appearance/testing.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/link_style.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/fields/textedit/text/text_handler.h"

#include <gmock/gmock.h>

namespace {

using ::testing::HasSubstr;

xqMeasurement points(double number)
{
    return xqMeasurement::of(number, MeasureUnit::point);
}

// The namespace is written here, so tests that need a body without it spell out the markup
// themselves.
xqString xhtml(const std::string& paragraphs)
{
    return xqString("<body xmlns=\"http://www.w3.org/1999/xhtml\">" + paragraphs + "</body>");
}

// The handler has no environment to draw to; layout works without one, and requests to redraw are
// dropped.
struct TextHandlerTest : AppearanceTest {
    TextHandlerTest()
    {
        style.fontName = OwnedText{CAS::Text::fromBytes("Helv").release()};
        style.fontSize = fixedFromInt(10);
        handler.applyStyle(style, false);
        // Without a display textFits is always true and the extent is empty, so the tests of sizes
        // would prove nothing.
        handler.createDisplay();
        setBox(100, 20);
    }

    void setBox(double width, double height)
    {
        handler.setWidth(points(width));
        handler.setHeight(points(height));
    }
    // Changes the text too: the size it returns is the one the text now has.
    double fit() { return handler.fitFontSize(handler.getBox()).toUnits(MeasureUnit::point); }

    // Paragraph marks as "¶".
    static std::string describe(xqTextStream& stream)
    {
        xqString text;
        char32_t character = 0;
        xqTextPosnBase position(&stream);
        // The kind is taken within the condition, so the end is noticed before anything is
        // appended.
        for (TextItemKind kind; (kind = position.next(0, &character)) != TextItemKind::end;)
            text.appendCodePoint(kind == TextItemKind::paragraph ? U'¶' : character);
        return text.c_str();
    }

    TextEditAttrs style;
    PeluTextHandler handler{&GetFontServiceForDocument(document, false), nullptr, nullptr, false};
    // Stays valid throughout, as the setters replace the content and not the stream. It must be
    // declared after the handler that it comes from.
    xqTextStream& text = handler.getStream();
};

TEST_F(TextHandlerTest, AnyKindOfTextIsCutToTheLimitAndNotToTheBox)
{
    handler.setScrollable(false);
    handler.setMultiline(true);
    setBox(10, 5);
    handler.setMaxChars(5);
    // Plain text, XHTML and a body without its namespace. The last must be read as markup too, or
    // its tags would use up the five characters. The emoji counts as one.
    for (const xqString& given : {xqString("a😀cdefgh"), xhtml("<p>a😀<b>cdefgh</b></p>"),
             xqString("<body><p>a😀<b>cdefgh</b></p></body>")}) {
        handler.setText(given);
        EXPECT_EQ(describe(text), "a😀cde");
        // At 10 by 5 points the five characters overflow, yet none of them is dropped for it.
        EXPECT_FALSE(handler.textFits());
    }
    EXPECT_EQ(handler.getMaxChars(), 5u);
    // Setting content lifts the overflow check for a while; this shows that it came back.
    EXPECT_FALSE(handler.isScrollable());
}

TEST_F(TextHandlerTest, LinksAreTheHostsAndSurviveWriting)
{
    handler.setText(xhtml("<p>see <a href=\"https://example.org/\">this</a></p>"));
    // The cast fails for a missing anchor as well as for one of another class.
    EXPECT_TRUE(dynamic_cast<piStyleAnchor*>(FindNextAnchor(text)));
    EXPECT_THAT(handler.getXHTML().c_str(), HasSubstr("href=\"https://example.org/\""));
}

TEST_F(TextHandlerTest, ACombIsFullWhenItsCellsAre)
{
    style.hAlign = TextEditAttrs::combCentre;
    style.combCells = 3;
    // The fixture applied the style before it had any cells, so it has to be applied again.
    handler.applyStyle(style, false);
    // A scrollable text would count as fitting whatever its length.
    handler.setScrollable(false);
    // The second "abc" shows that the comb recovers after it was too full.
    for (const auto& [given, fits] : {std::pair{"abc", true}, {"abcd", false}, {"abc", true}}) {
        handler.setPlainText(given);
        EXPECT_EQ(handler.textFits(), fits) << given;
        // textFits wraps the text for a moment to find the overflow; a single line afterwards
        // proves that this was undone.
        EXPECT_EQ(handler.getDisplay()->getLineCount(), 1u);
    }
    setBox(30, 50);
    EXPECT_DOUBLE_EQ(fit(), 7);
}

TEST_F(TextHandlerTest, SizesFillTheBoxWithinTheirLimits)
{
    handler.setPlainText("Some words to fit");
    // The first box is narrow for its text, the second low.
    for (const auto& [width, height] : {std::pair{100, 50}, {500, 20}}) {
        setBox(width, height);
        const double size = fit();
        const xqMeasureRect extent = handler.getContentExtent(true);
        EXPECT_LE(extent.getWidth(), points(width));
        EXPECT_LE(extent.y1(), points(height));
        // The size must also be the largest: either the glyphs come within a point of the width,
        // or the size exceeds seven tenths of the height, which is 14 points for a box 20 high.
        EXPECT_TRUE(extent.getWidth() > points(width - 1) || size > height * 0.7) << size;
    }
    // The ends of the range: single lines stop at 144 points and multi-line text at 12, and both
    // go no lower than 4, even in a box without any size.
    for (const auto& [multiline, width, height, size] :
        {std::tuple{false, 5000, 500, 144}, {false, 5, 20, 4}, {false, 0, 0, 4},
            {true, 500, 500, 12}, {true, 10, 10, 4}, {true, 0, 0, 4}}) {
        handler.setMultiline(multiline);
        setBox(width, height);
        EXPECT_DOUBLE_EQ(fit(), size) << width;
    }
    // The text is still multi-line from the last row above, so the result lies between the limits
    // and the height of the lines decides.
    setBox(40, 25);
    EXPECT_GT(fit(), 6);
    EXPECT_LE(handler.getContentExtent(false).y1(), points(25));
}

TEST_F(TextHandlerTest, SpansKeepLooksAndEmptyParagraphs)
{
    handler.setText(
        xhtml("<p style=\"text-align:right\">a<b>b</b></p><p> </p>"
              "<p><span style=\"color:#ff0000;text-decoration:underline\">c</span></p>"));
    // Index 3 lies behind "a", "b" and their paragraph mark, so an empty paragraph arises there.
    xqTextPosnBase(&text, 3).insertParagraph();
    const std::string before = describe(text);
    CAgg spans = StreamToSpans(text);
    // Other content in between, so that nothing of the old text can pass for a restored one.
    handler.setPlainText("other");
    handler.setRichValue(spans);
    EXPECT_EQ(describe(text), before);
    EXPECT_TRUE(StreamToSpans(text) == spans);
    CAgg& bold = spans.asArray().at(1);
    // The paragraph mark belongs to the run before it and is written as a carriage return.
    EXPECT_EQ(bold.getEntry("text"_atom).asText().utf8(), "b\r");
    EXPECT_EQ(bold.getEntry("fontWeight"_atom).asInt(), 700);
    EXPECT_EQ(bold.getEntry("alignment"_atom).asAtom(), "right"_atom);
}

TEST_F(TextHandlerTest, AParagraphOfSeveralSpansKeepsItsDirection)
{
    // The bold letter splits each paragraph into two spans, and comparing all spans shows a
    // direction lost on any of them.
    handler.setText(xhtml("<p dir=\"rtl\">a<b>b</b></p><p dir=\"ltr\">c<b>d</b></p>"));
    CAgg spans = StreamToSpans(text);
    EXPECT_EQ(spans.asArray().at(0).getEntry("paradir"_atom).asAtom(), "rtl"_atom);
    handler.setRichValue(spans);
    EXPECT_TRUE(StreamToSpans(text) == spans);
}

TEST_F(TextHandlerTest, ASubscriptIsMadeSmallerOnce)
{
    CAgg span;
    span.getEntry("text"_atom) = CAS::Text::fromBytes("x");
    span.getEntry("subscript"_atom) = true;
    CAgg spans = CAgg::Array{span};
    // At 10 points the subscript is 6.6 high and shifted by 1.5. The span written back must hold
    // the full 10, or the second round would shrink 6.6 to about 4.4.
    for (int round = 0; round < 2; ++round) {
        handler.setRichValue(spans);
        const xqTextAttr& attr = xqTextPosnBase(&text).getAttrAtOrDefault();
        EXPECT_EQ(attr.getSize(), points(6.6));
        EXPECT_EQ(attr.getBaselineShift().length, points(1.5));
        spans = StreamToSpans(text);
    }
    EXPECT_DOUBLE_EQ(spans.asArray()[0].getEntry("textSize"_atom).asDouble(), 10);

    xqTextAttr off;
    // The range supplies the reduced size, and switching the subscript off gives the full one back
    // in the attributes.
    WriteTextAttribute(off, TextAttributeId::subscript, {.flag = 0}, xqTextRange(&text));
    EXPECT_EQ(off.getSize(), points(10));
}

TEST_F(TextHandlerTest, EveryKindOfLineEndIsOneBreak)
{
    for (const auto& [keepsBreaks, inStream, inText] :
        {std::tuple{true, "a¶b¶c¶¶d e", "a\rb\rc\r\rd e"}, {false, "a b c  d e", "a b c  d e"}}) {
        // One break of each kind, a doubled one and a tab. "\r\n" must give one break and "\n\n"
        // two; when breaks are not kept, each becomes a space, hence the two spaces after "c".
        constexpr const char* pasted = "a\r\nb\rc\n\nd\te";
        xqTextStream stream(pasted);
        NormalizeStream(stream, keepsBreaks, true);
        EXPECT_EQ(describe(stream), inStream);
        CAS::Text plain = CAS::Text::fromBytes(pasted);
        NormalizeTextBreaks(plain, keepsBreaks, true);
        EXPECT_EQ(plain.utf8(), inText);
    }
}

TEST_F(TextHandlerTest, DigitsKeepTheirLooks)
{
    handler.setText(xhtml("<p>a1<b>2</b>b</p>"));
    // Digits move by their distance from zero, so "2" becomes U+0662. It must stay in its bold
    // span, which the last check finds at index 1.
    SubstituteStreamDigits(text, 0x0660);
    EXPECT_EQ(describe(text), "a١٢b");
    EXPECT_EQ(StreamToSpans(text).asArray().at(1).getEntry("text"_atom).asText().utf8(), "٢");
}

TEST_F(TextHandlerTest, NumberedAttributesAreReadAsTheyWereWritten)
{
    using enum TextAttributeId;
    using Value = TextAttributeValue;
    // Attributes need characters to hold them, as each value is read back from the text.
    handler.setPlainText("text");
    xqTextRange all(&text);
    Value tabs;
    tabs.tabs = {{{2, fixedFromInt(1)}, {3, fixedFromInt(2)}}, 2};
    for (const auto& [id, value] : std::initializer_list<std::pair<TextAttributeId, Value>>{
             {alignment, {.code = Value::justify}}, {verticalAlignment, {.code = 2}},
             {color, {.color = {1, fixedOne, 0, fixedOne / 2}}}, {size, {.size = 20}},
             {bold, {.flag = 1}}, {lineThrough, {.code = 2}},
             {overline, {.code = Value::doubleWords}}, {lineSpacing, {.code = Value::oneAndAHalf}},
             {firstLineIndent, {.length = -fixedOne}},
             {paragraphDirection, {.code = Value::rightToLeft}}, {tabStops, tabs},
             {superscript, {.flag = 1}}}) {
        xqTextAttr attr;
        ASSERT_TRUE(WriteTextAttribute(attr, id, value, all));
        // The value goes through the text and back before it is read. The attributes pile up on
        // one range, so each must be readable beside the earlier ones.
        all.setTextAttr(attr);
        all.getTextAttr(attr);
        Value read;
        EXPECT_TRUE(ReadTextAttribute(attr, id, read)) << static_cast<int>(id);
        // Colours, sizes, lengths and tabs leave the code at its default on both sides, so the
        // branches below compare the field that counts.
        EXPECT_EQ(read.code, value.code) << static_cast<int>(id);
        if (id == color)
            EXPECT_EQ(read.color.blue, value.color.blue);
        else if (id == size)
            EXPECT_EQ(read.size, value.size);
        else if (id == firstLineIndent)
            EXPECT_EQ(read.length, value.length);
        else if (id == tabStops) {
            EXPECT_EQ(read.tabs.stops[1].length, value.tabs.stops[1].length);
        }
    }
}

}
