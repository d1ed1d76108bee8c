/*
 * Exercises list numbering, the two keyword tables, the RTF reader, the engine writer and the XML
 * parser. The abstract readers and writers are tested through small subclasses that add just
 * enough behaviour to run the base class. Results are compared as exact markup or through
 * `describe`, whose compact text shows runs, weights and paragraph ends.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/markup/engine_out.h"
#include "forms/engine/markup/list_numbers.h"
#include "forms/engine/markup/markup_in.h"
#include "forms/engine/markup/text_xml_parser.h"
#include "forms/engine/text/model/testing.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <gtest/gtest.h>

namespace {

TEST(ListNumbers, AreWrittenInEachStyle)
{
    // A row is style, number and expected text. In style 19, 26 is the last single letter and 27
    // starts on two, while 0 and -3 come out as plain digits, as a roman 4000 does. Style 40 gives
    // nothing. The smallest int is a subtraction because 2147483648 alone doesn't fit an int.
    for (const auto& [style, number, expected] :
        {std::tuple{19U, 26, "z"}, {19U, 27, "aa"}, {19U, 0, "0"}, {19U, -3, "-3"}, {7U, 25, "αα"},
            {12U, 48, "ん"}, {13U, 47, "す"}, {16U, 49, "アア"}, {17U, 48, "イイ"},
            {22U, 1994, "mcmxciv"}, {23U, 3888, "MMMDCCCLXXXVIII"}, {22U, 4000, "4000"},
            {15U, 11, "十一"}, {15U, 20000, "二万"}, {15U, 1005, "千五"}, {25U, 105, "一百〇五"},
            {25U, 110, "一百一十"}, {25U, 100005, "十万〇五"}, {25U, 101000, "十万一千"},
            {25U, 100001000, "一亿〇一千"}, {11U, 15, "טו"}, {11U, 116, "קטז"}, {11U, 1000, "אלף"},
            {11U, 5000, "ה אלפים"}, {11U, 1005, "א ה"}, {11U, 2000, "אלפיים"}, {5U, 7, "07"},
            {26U, 10, "๑๐"}, {4U, -2147483647 - 1, "-2147483648"}, {40U, 1, ""}})
        EXPECT_EQ(FormatListNumber(number, style).view(), expected) << style << ' ' << number;
}

TEST(MarkupTables, KnowTheirKeywordsAndLanguages)
{
    const xqMarkupAttr &rtf = GetRtfMarkupAttr(), &xhtml = GetXHTMLMarkupAttr();
    for (const auto& [word, id, value] : {std::tuple{"B0", 94U, "0"}, {"li-360", 74U, "-360"},
             {"'e9", 23U, "e9"}, {"nope1", 0U, "nope1"}}) {
        // `matchKeyword` cuts the keyword off the string it is given and leaves the value:
        // "li-360" gives 74 and leaves "-360". An unknown word gives 0 and stays whole.
        xqString text = word;
        EXPECT_EQ(rtf.matchKeyword(text), id);
        EXPECT_EQ(text, value);
    }
    // "none" stands in two rows, 4 and 170. Reading gives the later one, but both ids still have
    // their text.
    EXPECT_EQ(xhtml.getId("NONE"), 170U);
    EXPECT_EQ(xhtml.getText(4), "none");
    EXPECT_TRUE(rtf.recognise("{\\RTF1"));
    // The word must lie near the start of the text to count.
    EXPECT_FALSE(rtf.recognise("too late \\rtf"));
    EXPECT_TRUE(xhtml.recognise("<body XMLNS='http://www.w3.org/1999/xhtml'>"));
    EXPECT_FALSE(xhtml.recognise("<body xmlns='http://www.w3.org/1999/xhtml/more'>"));
}

// Handles bold, paragraph ends and hex characters; groups and escapes are left to the base class.
class SmallRtfReader : public xqMarkupIn {
public:
    explicit SmallRtfReader(const std::string& source)
        : xqMarkupIn(xqString(source), GetRtfMarkupAttr())
    {
    }

private:
    bool applyProperty(MarkupToken id, const xqString& value) override
    {
        // A bare \b has an empty value, so whatever isn't "0" turns bold on.
        if (id == Token::bold)
            current_.setWeight(value == "0" ? 400 : 700);
        else if (id == Token::paragraphEnd)
            insertParagraph();
        else if (std::uint32_t code = 0; id == Token::hexCharacter && value.toUnsigned(code, 16))
            pendingChars_ += static_cast<char32_t>(code);
        return id != 0;
    }
    bool skipsGroup(MarkupToken id) const override { return id == table_.getId("info"); }
};

TEST(MarkupReader, ReadsControlWordsAndGroups)
{
    // The \b before the closing brace ends with its group, so d joins c in one plain run. A
    // closing brace without an open group ends the text, which is why the third row loses its c.
    for (const auto& [source, expected] :
        std::initializer_list<std::pair<std::string, const char*>>{
            {R"(a{\b b\b0 c\b}d)", "a|*b*|cd"},
            {R"(\par a\'e9\par\unknown12 b\{\~)", "aé¶b{\u00A0"},
            {"a\r{\\info x{y}\\}z}b}c", "ab"},
            {R"(a\'4)", "a\x04"},
            {std::string(100000, '{') + "\\b a" + std::string(100000, '}') + "b\\", "*a*|b"},
        }) {
        xqTextStream stream("old");
        SmallRtfReader reader(source);
        stream.replaceWithMarkup(reader);
        EXPECT_EQ(describe(stream), expected) << source.substr(0, 40);
    }
}

TEST(MarkupWriter, WritesChangesAndNestedStreamsInPlace)
{
    struct Writer : xqMarkupEngineOut {
        using xqMarkupEngineOut::xqMarkupEngineOut;
        xqString charToMarkup(char32_t c) override { return c < 256 ? "\\'e9" : "\\'82a0"; }
    } writer(GetRtfMarkupAttr());

    xqTextStream stream(marked("a{\\\t¶bc¶éああ\U0001F600"));
    xqTextAttr attr = weighted(400);
    // Sizes are thousandths of a point: 10500 is 10.5 pt, or \fs21 in half points. The margin of
    // 20 pt less the indent of -10 pt is 30 pt, or \li600 in twips, with the first line at
    // \fi-200.
    attr.setSize({MeasureUnit::point, 10500});
    attr.setMeasure(xqTextAttr::MarginLeft, xqMeasurement(MeasureUnit::point, 20000));
    attr.setMeasure(xqTextAttr::TextIndent, xqMeasurement(MeasureUnit::point, -10000));
    stream.setTextAttr(0, textEnd, attr);
    stream.setTextAttr(6, 7, weighted());
    stream.wrapInStyle(5, 7, linkTo("here"));
    // The second walk must give the same text, so nothing of the first may stay in the writer.
    for (int walk = 0; walk < 2; ++walk) {
        stream.writeMarkup(writer);
        EXPECT_EQ(writer.getResult().view(),
            R"(\fi-200 \li600 \fs21 \b0 {a\{\\\tab }\par {b}\b {c}\b0 \par )"
            R"({\u233\'e9\uc2\u12354\'82\'a0\u12354\'82\'a0\uc1\u55357?\u56832?})");
    }

    // A text position takes the same calls as a writer, so walking into it copies the stream.
    xqTextStream copy;
    xqTextPosn receiver(&copy);
    receiver.setInsertsInPlace(true);
    stream.writeMarkup(receiver);
    EXPECT_EQ(describe(copy), describe(stream));
}

TEST(TextXMLParser, ReportsErrorsAndLetsExceptionsOut)
{
    struct Parser : xqTextXMLParser {
        void startElement(const char* name, const char**) override
        {
            if (std::string_view(name) == "bad")
                throw std::logic_error(name);
            seen += name;
        }
        void endElement(const char*) override { seen += '/'; }
        void characters(std::string_view text) override { seen += text; }
        std::string seen;
    } parser;
    parser.parse("<!DOCTYPE a [<!ENTITY e SYSTEM '/etc/passwd'>]><a xmlns='n'>x&e;</a>");
    EXPECT_EQ(errorOf([&] { parser.parse(""); }), XMLError::malformed);
    EXPECT_EQ(errorOf([&] { parser.parse("<b>y</c>"); }), XMLError::malformed);
    EXPECT_THROW(parser.parse("<c><bad/>z</c>"), std::logic_error);
    // `seen` gathers over all the parses. The external entity adds nothing to x, the mismatched
    // tag ends the second text after y, and the exception keeps z and the last end tags out.
    EXPECT_EQ(parser.seen, "n`ax/byc");
}

}
