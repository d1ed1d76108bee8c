/*
 * Checks the XHTML reader and writer against each other and against fixed strings. Most tests go
 * through one stream: read() parses a fragment into it and returns a description of its structure,
 * written() gives the markup that the writer makes of it. Later tests compare a text with what
 * comes back after writing and reading, first for chosen cases such as marks, blank lines and cut
 * lists, then for input that is broken, deep or large, and at last for texts edited at random.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/markup/testing.h"
#include "forms/engine/markup/xhtml_dialect.h"
#include "forms/engine/text/model/random_edits.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace {

// Some tests take an empty expected string to mean that the given one has to come back unchanged.
struct Case {
    std::string given, expected;
};
using Cases = std::initializer_list<Case>;

std::string repeated(const std::string& text, std::size_t count)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

class XHTMLTest : public testing::Test, protected RichText {
protected:
    std::string read(const std::string& content, int version = 306, const std::string& body = "")
    {
        // Set before the reading, whose rules depend on it. Each call sets it again, so a test
        // that wants other rules for writing has to change them after read().
        stream.setLegacy(xqTextLegacy::forVersion(version));
        readInto(stream,
            "<body xmlns='http://www.w3.org/1999/xhtml' " + body + ">" + content + "</body>");
        EXPECT_EQ(findFault(stream), "");
        return describe(stream);
    }
    // Without the body's own tags.
    std::string written()
    {
        // Cuts behind the first tag and before the last one, so a body that holds a paragraph with
        // a gives just that paragraph.
        const std::string all = write(stream);
        const std::size_t from = all.find('>') + 1;
        return all.substr(from, all.rfind('<') - from);
    }
    const xqTextAttr& attrAt(std::size_t index)
    {
        // Looks at the character behind the index: in "ab¶", 0 is a and 2 is the mark.
        return xqTextPosnBase(&stream, index).getAttrAtOrDefault(TextLookup::following);
    }

    xqTextStream stream;
};

TEST_F(XHTMLTest, ReadsTextWhiteSpaceAndStructure)
{
    // In the descriptions ¶ is a mark, asterisks enclose bold text, a bar stands where the look
    // changes, braces hold a list, an item or a link, and brackets a field. The break that ends a
    // paragraph is dropped, so two are needed for one to stay, and a tab count of 40 gives 16
    // tabs.
    for (const auto& [source, expected] : Cases{
             {"<p> a \n b </p>\n<p/><div>c</div>", "a b¶c"},
             {"<p>a <b> b</b> c</p>", "a |*b*| c"},
             {"<p><span style='xfa-spacerun:yes'>&#160; \n</span>a&#160;</p>", "  a\u00A0"},
             {"<p>a <br/> b<br/><br/></p><p>c<br/></p>", "a\nb\n¶c"},
             {"<p>a<span style='xfa-tab-count:40'>x</span></p>", "a" + repeated("\t", 16)},
             {"<p style='xfa-tab-count:2'><span style='color:#000000'>a</span></p>", "a"},
             {"<p>a<em2><b>b</b></em2><x:b xmlns:x='other'>c</x:b><B>d</B></p>", "a|*d*"},
             {"<h1>a</h1><p>is <strong>not</strong> "
              "<code>b</code></p><table><tr><td>c</td><td>d</td></tr></table>",
                 "a¶is |*not*| b¶c¶d"},
             {"<p>a</p><ol><li>b</li><li/><li>c<ul><li>d</li></ul></li></ol><p>e</p>",
                 "a¶{ol {li b¶}{li  ¶}{li c¶{ul {li d¶}}}}e"},
             {"<p><a href='x'>a </a> b</p>", "{a a} b"},
             {"<p><span embed='x'/></p><p><span embed='y' embedType='inline'>a</span></p><p>b</p>",
                 "[<x>]¶[a]¶b"},
         })
        EXPECT_EQ(read(source), expected) << source;

    // Without a style sheet, lists and links leave just their text and marks.
    sheet = nullptr;
    EXPECT_EQ(read("<ul><li>a</li><li><a href='x'>b</a></li></ul>"), "a¶b");
}

TEST_F(XHTMLTest, KeepsTheRulesOfOldDocuments)
{
    const std::string text = "<p>a\nb </p><p/><p>c<br/></p>";
    const auto plain = [&](const std::string& content, int version, const std::string& body = "") {
        read(content, version, body);
        return std::string(stream.getPlainText());
    };
    // Marks and breaks both show as line feeds here. Under the old rules the space and the break
    // at a paragraph's end survive; the empty paragraph does too, unless the body names version
    // 2.7.0.0.
    EXPECT_EQ(plain(text, 207), "a b \n\nc\n");
    EXPECT_EQ(plain(text, 207, "APIVersion='Peluform:2.7.0.0'"), "a b \nc\n");
    // This version in the body preserves white space under the old rules, but has no such effect
    // under those of 306.
    EXPECT_EQ(plain("<p> a\n b</p>", 207, "APIVersion='1.0.0.0'"), " a\n b");
    EXPECT_EQ(plain("<p> a\n b</p>", 306, "APIVersion='1.0.0.0'"), "a b");
    // With this set of properties the line feed stays, while in the plain paragraph above it
    // became a space.
    EXPECT_EQ(plain("<p style='margin-left:0;margin-right:0;margin-top:0;margin-bottom:0;"
                    "text-indent:0;line-height:0;vertical-align:2pt;text-align:left;"
                    "tab-interval:1in'>a\nb</p>",
                  207),
        "a\nb");
    // Here the item ends without a mark of its own, unlike the items read under 306.
    EXPECT_EQ(read("<ol><li>a</li></ol>", 302), "{ol {li a}}");
    read("<a href='x'>a</a>", 207);
    EXPECT_TRUE(FindNextAnchor(stream)->isNeutral());
}

// What is read shows in how it is written.
TEST_F(XHTMLTest, ReadsAndWritesEveryProperty)
{
    // Relative and foreign units come back in points: 1em is 10pt at the base size, and -1in is
    // -72pt. Equal margins are joined, a colour part of 300 is cut to 255, which gives ff, and
    // values that aren't understood are left out without harm to the text-align that follows them.
    for (auto [style, expected] :
        Cases{
            {"margin:1pt 2pt", "margin-top:1pt;margin-right:2pt;margin-bottom:1pt;margin-left:2pt"},
            {"margin:1em;text-indent:-1in", "margin:10pt;text-indent:-72pt"},
            {"font-weight:normal;font:italic bold 9pt/11pt 'A B'",
                "line-height:11pt;font-family:'A B';font-size:9pt;font-style:italic"},
            {" COLOR : rgb(255, 0, 300) ;; x:'a;b';font-weight:bolder",
                "color:#ff00ff;font-weight:bold"},
            {"font-size:120%;font-size:1.2em;font-size:large;font-weight:700;orphans:2x;color:red;"
             "page-break-inside:left;margin-left:-1pt;text-align:right",
                "text-align:right"},
            {"font-family:a\\;\\'\\\\&amp;&lt;"},
            {"text-valign:bottom;text-align:comb-center;tab-interval:1cm;"
             "tab-stops:right 1in;xfa-ligatures:common;vertical-align:super"},
            {"tab-interval:0.5in;xfa-tab-stops:left leader (dots page) 1in"},
            {"xfa-font-horizontal-scale:150%;xfa-font-vertical-scale:50.5%;"
             "background-color:#010203;text-decoration:double word line-through;"
             "xfa-digits:indic;kerning-mode:pair;letter-spacing:0.5em;word-spacing:2pt"},
            {"hyphenate:auto;xfa-hyphenation-level:all;hyphenation-word-character-count:9;"
             "hyphenation-remain-character-count:4;hyphenation-push-character-count:5;"
             "xfa-hyphenation-initial-cap:none;xfa-hyphenation-all-caps:none;"
             "page-break-before:always;page-break-after:left;page-break-inside:avoid;"
             "orphans:2;widows:3"},
        }) {
        // The second paragraph has to come back without a style, which shows that the first one's
        // ends with it.
        read("<p style=\"" + style + "\">a</p><p>b</p>");
        EXPECT_EQ(
            written(), "<p style=\"" + (expected.empty() ? style : expected) + "\">a</p><p>b</p>");
    }
}

TEST_F(XHTMLTest, WritesWhatItHasRead)
{
    const std::string space = R"(<span style="xfa-spacerun:yes">&#160;</span>)";
    // Raised text comes back as numbers taken from the 10pt around it: 6.6pt is 66% of that and
    // 3.1pt is 31%. The rows with an empty expectation hold markup in the writer's own form.
    for (const auto& [source, expected] : Cases{
             {R"(<p dir="rtl">a<span dir="ltr">b</span> &lt;&amp;&gt;</p>)", ""},
             {"<p>" + space + "a" + space + "<br/>" + space + "b<br/><br/></p><p>" + space + "</p>",
                 ""},
             {"<p>a<sup>b</sup><u>c</u></p>",
                 R"(<p>a<span style="vertical-align:3.1pt;font-size:6.6pt">b</span>)"
                 R"(<span style="text-decoration:underline">c</span></p>)"},
             {R"(<p style="background-color:#ffff00">a)"
              R"(<span style="background-color:transparent">b</span></p>)",
                 ""},
             {R"(<p>a<a name="&quot;" href="?a&amp;b" style="color:#ff0000">b</a>c</p>)", ""},
             {R"(<p><a href="x">a</a>b</p><ul><li><a href="x">c</a>d</li></ul>)", ""},
             {R"(<ol start="3" style="list-style-type:lower-roman;xfa-list-item-tags:compound">)"
              R"(<li value="7" style="text-align:right">a<p style="text-align:left">b</p></li>)"
              R"(<li>c</li></ol><p style="text-align:center">d</p>)",
                 ""},
             {"<ol type='A'><li>a</li></ol><ul style='list-style-type:decimal'><li>b</li></ul>",
                 R"(<ol style="list-style-type:upper-latin"><li>a</li></ol><ul><li>b</li></ul>)"},
             {"<p>a<span embed='x' reserveSpace='1cm'/>b"
              "<span embed='' embedType='inline' embedMode='raw' access='open'>c</span>d</p>",
                 R"(<p>a<span xfa:embedType="som" xfa:embedMode="formatted" xfa:embed="x" )"
                 R"(xfa:reserveSpace="1cm"/>b<span xfa:embedType="inline" xfa:embedMode="raw" )"
                 R"(xfa:access="open" xfa:embed="">c</span>d</p>)"},
         }) {
        read(source);
        EXPECT_EQ(written(), expected.empty() ? source : expected);
    }
}

TEST_F(XHTMLTest, WhatAnElementBringsEndsWithIt)
{
    xqMarkupXHTMLIn reader("<p><span style='font:20pt X;background-color:#ff0000'>a</span>b</p>");
    stream.replaceWithMarkup(reader);
    // Index 1 is the b behind the span, which must have neither the typeface X nor the 20pt.
    EXPECT_EQ(attrAt(1).getTypeface(), "Arial");
    EXPECT_EQ(attrAt(1).getSize().getValue(), 12000);
    EXPECT_TRUE(attrAt(1).getFlag(xqTextAttr::BackgroundFlag));
}

TEST_F(XHTMLTest, ReadsWhatAWordProcessorWrites)
{
    readInto(stream,
        "<!DOCTYPE html PUBLIC 'x' 'http://127.0.0.1/x.dtd'><html><head><title>t</title></head>\n"
        "<body><p style='line-height: 150%'>\n<span style='font-family: A B, serif'>a&nbsp;b</span>"
        "</p>\n<ul>\n\t<li><p>c</p></li>\n</ul>\n</body>\n</html>");
    // The title and the white space between the tags are gone, the named space is known in spite
    // of the foreign document type, 150% of 10pt is 15pt, and of the font families the first one
    // stays.
    EXPECT_EQ(written(),
        "<p style=\"line-height:15pt;font-family:'A B'\">a\u00A0b</p><ul><li><p>c</p></li></ul>");
}

TEST_F(XHTMLTest, TheWritersOptions)
{
    // At 72 points to the inch, 36pt is 0.5in. 10.02pt rounds to 10pt, so b needs no span of its
    // own.
    read("<p style='margin-left:36pt'>a<span embed='x'/><span "
         "style='font-size:10.02pt'>b</span></p>");
    stream.setLegacy(xqTextLegacy::forVersion(207));
    // The same size as the text's, so that it would go unwritten but for full styles.
    xqTextAttr small;
    small.setSize(base.getSize());
    xqMarkupXHTMLOut writer(nullptr, MeasureUnit::inch, &small, true, true, true, true);
    // The writer is told to write fields as content, so the result has to be the same whether or
    // not the walk expands them.
    for (const bool expandsFields : {false, true}) {
        stream.writeMarkup(writer, nullptr, false, expandsFields);
        const xqString& text = writer.getResult();
        EXPECT_TRUE(text.view().starts_with(
            R"(<body xfa:APIVersion="Peluform:2.7.0.0" xfa:spec="2.1" xmlns=)"));
        EXPECT_TRUE(text.find("<p\nstyle=") && text.find("margin-left:0.5in;")
            && text.find("font-size:10pt") && text.find("\">a&lt;x&gt;b</p></body>"))
            << text.view();
    }
}

// A line is as high as the mark that ends it.
TEST_F(XHTMLTest, AMarkKeepsItsSize)
{
    for (const int version : {300, 306})
        for (const std::string source : {"<p><span style='font-size:18pt'>a</span>b</p><p>c</p>",
                 "<p style='font-size:8pt;margin-left:1in'>a<sup>b</sup></p><p>c</p>",
                 "<p style='font-size:8pt'><b>a</b><span style='font-family:X'>b</span></p><p/>"}) {
            read(source, version);
            const std::string before = written();
            // A copy, since the next read() replaces the text. Index 2 is the mark behind the two
            // letters in each of the sources.
            const xqTextAttr mark = attrAt(2);
            read(before, version);
            EXPECT_TRUE(attrAt(2).getSize() == mark.getSize()
                && attrAt(2).getTypeface() == mark.getTypeface()
                && attrAt(2).getBaselineShift() == mark.getBaselineShift())
                << version << before;
            // Writing once more must change nothing, or a text would drift each time it is saved
            // and opened.
            EXPECT_EQ(written(), before);
        }
}

TEST_F(XHTMLTest, ABlankLineStaysOne)
{
    for (const int version : {207, 208, 300, 306}) {
        // What is read differs between versions, so the first reading is the measure and not a
        // fixed string.
        const std::string before = read("<p>a<br/><br/></p><p>b</p>", version);
        EXPECT_EQ(read(written(), version), before) << version;
    }
}

// As on the next page.
TEST_F(XHTMLTest, ARestOfAListHasItsNumbers)
{
    // The items have the numbers 3 to 6. A rest that begins at c or e lies within an item, which
    // loses its marker, so the list starts with the number after it: 5 behind b, 6 behind de.
    read("<ol start='3'><li>a</li><li>b<ul><li>c</li></ul></li><li>de</li><li>f</li></ol>");
    // Taken as the base, so that no style gets between the tags that are compared.
    const xqTextAttr look = attrAt(0);
    xqMarkupXHTMLOut writer(nullptr, MeasureUnit::point, &look);
    writer.continuesLists = true;
    const std::size_t end = stream.getCharCount();
    for (const auto& [letter, expected] :
        {std::pair{'b', "<ol start=\"4\"><li>b<"}, {'c', "<ol start=\"5\"><ul><li>c<"},
            {'d', "<ol start=\"5\"><li>de<"}, {'e', "<ol start=\"6\"><p>e</p><li>f<"}}) {
        // Finds the place from which the rest of the text begins with the letter.
        std::size_t start = 0;
        while (start < end && !stream.getTextOf(start, end).view().starts_with(letter))
            ++start;
        xqTextRange rest;
        rest.setSpan(&stream, start, end);
        rest.writeMarkup(writer);
        EXPECT_THAT(std::string{writer.getResult().view()}, testing::HasSubstr(expected));
    }
}

TEST_F(XHTMLTest, HostileInputIsSurvived)
{
    EXPECT_EQ(errorOf([&] { read("<p>a</p><ol><li><a href='x'>b</p>"); }), XMLError::malformed);
    // What came before the error stays in the text, with its list, item and link.
    EXPECT_EQ(describe(stream), "a¶{ol {li {a b}}}");

    // The pairs are opening and closing tags here. At a depth of 3000, reading and writing have to
    // get through and still reach the x in the middle.
    for (const auto& [open, close] : Cases{{"<ul><li>", "</li></ul>"}, {"<b>", "</b>"},
             {"<span embed='' embedType='inline'>", "</span>"}, {"<a href='x'>", "</a>"}}) {
        read(repeated(open, 3000) + "x" + repeated(close, 3000));
        EXPECT_NE(written().find(">x<"), std::string::npos) << open;
    }

    read(repeated("<span style='color:#000000'>a</span>", 100)
        + "<span style='text-align:right;font-style:italic'>b</span>");
    // Index 100 is the b behind a hundred letters. A span can't align its paragraph, but its
    // italics count.
    EXPECT_EQ(attrAt(100).getHorizontalAlign(), xqTextAttr::HorizontalAlign::left);
    EXPECT_TRUE(attrAt(100).isItalic());

    // The characters that XML forbids vanish, and the two spaces then stand side by side and must
    // both survive. So must all 40 tabs, though a single tab count of 40 reads as 16.
    stream.setText(xqString("a\x01 \x02 \uFFFFy\rz" + repeated("\t", 40)));
    read(written());
    EXPECT_EQ(describe(stream), "a  y\nz" + repeated("\t", 40));

    std::string stops, entities = "<!ENTITY e0 'some words'>";
    for (int n = 1; n < 300; ++n)
        stops += " left " + std::to_string(n) + "pt";
    read("<p style='vertical-align:99999999999999999999in;tab-stops:" + stops + "'>a</p>");
    // A list of 299 stops is dropped as a whole.
    EXPECT_EQ(written().find("tab-stops"), std::string::npos);
    // Each entity repeats the one before ten times, so e4 would grow from 10 characters to 100000.
    // The reader has to refuse this.
    for (int n = 1; n <= 4; ++n) {
        entities += "<!ENTITY e" + std::to_string(n) + " '"
            + repeated("&e" + std::to_string(n - 1) + ";", 10) + "'>";
    }
    EXPECT_EQ(errorOf([&] { readInto(stream, "<!DOCTYPE p [" + entities + "]><p>&e4;</p>"); }),
        XMLError::malformed);
}

// Each character with its weight, its alignment and the styles around it. Marks, spaces that are
// alone in their paragraphs, and objects are what may come or go.
std::string essenceOf(const xqTextStream& stream, const std::string& path = "")
{
    // A bold x in an item of an ordered list gives x, then the tag names from the outside in, then
    // an asterisk and a comma. The path grows with each nested style, so a letter that moves to
    // another list or link changes the result.
    std::string text;
    for (const xqTextStrItem* item = &stream.getFirstItem(); item; item = item->getNextItem()) {
        if (const auto* style = castStream<xqStyle>(item->getHeldStream())) {
            text += essenceOf(*style, path + style->getTagName().c_str());
        } else if (item->getField()) {
            text += "[]";
        } else if (item->is(TextItemKind::text)) {
            const std::size_t index = item->getIndex();
            const xqString run = stream.getTextOf(index, index + item->getCount());
            for (const char c : run.view()) {
                if (c != ' ')
                    text += c + path + (item->getStoredAttr()->getWeight() == 700 ? "*," : ",");
            }
        }
    }
    return text;
}

TEST_F(XHTMLTest, EditedTextsComeBack)
{
    for (unsigned seed = 0; seed < 150; ++seed) {
        // The seed alone decides the edits, so a failure can be repeated.
        std::mt19937 random(seed);
        xqTextStream edited("some text");
        edited.setTextAttr(0, textEnd, base);
        for (int count = 0; count < 25; ++count)
            editAtRandom(edited, [&](std::size_t limit) { return random() % limit; });
        edited.inheritAttr(base);
        // The writer has no element for a heading, so such a text can't come back whole.
        if (describe(edited).find("{h1") != std::string::npos)
            continue;
        const std::string first = write(edited);
        readInto(stream, first);
        // The first trip may add or drop marks and lone spaces, so just the essence is compared.
        // After it the text has a form that the writer can express, and a second trip has to
        // preserve the full description.
        ASSERT_EQ(essenceOf(stream), essenceOf(edited)) << describe(edited) << '\n' << first;

        xqTextStream again;
        readInto(again, write(stream));
        ASSERT_EQ(describe(again), describe(stream)) << describe(edited) << '\n' << first;
    }
}

}
