/*
 * Checks rich text through the host's texts and cabinets: XHTML is read into spans, spans are
 * written as XHTML, and that is read again. Tests pass the objects they make to keep, whose lists
 * the fixture's destructor gives back. Results are compared through describe, which turns a
 * cabinet of spans into one string, or as plain text or markup.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/text_style.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

namespace pellumo::ui {
namespace {

// Host objects that the test gives back at its end.
struct RichTextTest : HostTest {
    std::vector<HostText> texts;
    std::vector<HostCab> cabinets;

    // Returns the handle for use in the same expression. The destructor gives it back, so a test
    // must neither destroy it nor keep it twice.
    HostText keep(HostText text) { return texts.emplace_back(text); }
    HostCab keep(HostCab cabinet) { return cabinets.emplace_back(cabinet); }
    HostText newText(const std::string& text)
    {
        return keep(text::newTextFromString(text.c_str(), 2));
    }
    // Runs before the destructor of HostTest, so the objects go while the base still stands.
    ~RichTextTest() override
    {
        for (HostText text : texts)
            text::destroyText(text);
        for (HostCab cabinet : cabinets)
            text::destroyCab(cabinet);
    }

    // "text{css}" for each span, carriage returns as "|".
    static std::string describe(HostCab spans)
    {
        std::string all;
        // Spans are numbered from "0"; the first number that yields no cabinet ends the loop.
        for (int i = 0; HostCab span = text::getCabCab(spans, std::to_string(i).c_str()); ++i) {
            std::string text = toUTF8(text::getCabText(span, "text"));
            std::replace(text.begin(), text.end(), '\r', '|');
            // toCSS leaves the alignment out, so no expectation built on this can notice it.
            all += text + "{" + toCSS(styleFromCab(span)) + "}";
        }
        return all;
    }
};

TEST_F(RichTextTest, ReadsWhatFilesHold)
{
    const std::string head = "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\">";
    // A text that is no body comes back whole as one unstyled span. In the second body the empty
    // paragraph adds a carriage return of its own, hence "||". In the last, -3pt counts as sub,
    // and "big" is no length, so 12pt stays.
    for (const auto& [text, expected] : std::initializer_list<std::pair<std::string, std::string>>{
             {"plain text & more", "plain text & more{}"},
             {"<b>no body</b>", "<b>no body</b>{}"},
             {"", ""},
             {head + "<p>a<b>b</b> <i>c</i></p></body>",
                 "a{}b{font-weight:700} {}c{font-style:italic}"},
             {head + "\n  <p>one\n  line </p>\n <p/>\n <p>two<br/>lines</p>\n</body>",
                 "one line||two|lines{}"},
             {head
                     + "<p>a</p><ul><li>b</li> <li><p>c</p></li><li>d "
                       "<ol><li>e</li></ol></li></ul></body>",
                 "a|b|c|d|e{}"},
             {head + "<p>a <span style=\"xfa-spacerun:yes\">\xC2\xA0\xC2\xA0</span>b</p></body>",
                 "a   b{}"},
             {head + "<p>a<span style=\"xfa-spacerun:yes\">&#160; \né </span>b</p></body>",
                 "a  é b{}"},
             {head
                     + "<p>a<span style=\"xfa-tab-count:2\"/>b<span "
                       "style=\"xfa-tab-count:1\">&#160;</span>c</p></body>",
                 "a\t\tb\tc{}"},
             {head
                     + "<p style=\"font:italic bold 12pt 'Body Text',serif;color:#ff0000\">x"
                       "<span style=\"text-decoration:line-through;vertical-align:-3pt;"
                       "font-size:big\">y</span></p></body>",
                 "x{font-family:'Body Text',serif;font-size:12pt;font-style:italic;font-weight:700;"
                 "color:#FF0000}y{font-family:'Body Text',serif;font-size:12pt;font-style:italic;"
                 "font-weight:700;color:#FF0000;text-decoration:line-through;vertical-align:sub}"},
         })
        EXPECT_EQ(describe(keep(richTextToSpans(newText(text), nullptr))), expected) << text;
}

TEST_F(RichTextTest, ComesBackAsItWasWritten)
{
    HostCab style = keep(parseDefaultStyle(
        newText("font: Helvetica,sans-serif 12.0pt; text-align:center; color:#000000 ")));
    EXPECT_EQ(styleFromCab(style).families, (std::vector<std::string>{"Helvetica", "sans-serif"}));
    EXPECT_EQ(styleFromCab(style).alignment, "center");
    // Doubled or outer blanks would be lost in plain XHTML, and a bare & or < would break it.
    for (const std::string text :
        {"a", " two  blanks ", "a < b & \"c\"", "one\rtwo\r", "\r", "Zoë", "\ta\t b\t"}) {
        HostCab spans = keep(richTextToSpans(newText(text), style));
        HostText written = keep(spansToRichText(spans, style, 1));
        HostCab read = keep(richTextToSpans(written, style));
        EXPECT_EQ(toUTF8(keep(spansToPlainText(read))), text) << toUTF8(written);
        EXPECT_EQ(toUTF8(written).find("font"), std::string::npos)
            << "the default style is left out";
        // Plain text alone would not show a style that changed or a span that was split.
        EXPECT_EQ(describe(read), describe(spans));
    }
}

TEST_F(RichTextTest, EachParagraphHasItsOwnAlignment)
{
    // Serves as input and as expected output, so it has to be in the form that the writer uses,
    // with a span in each paragraph.
    const std::string paragraphs
        = "<p style=\"text-align:center\"><span>a</span></p><p><span>b</span></p>";
    HostCab spans = keep(richTextToSpans(newText("<body>" + paragraphs + "</body>"), nullptr));
    const std::string written = toUTF8(keep(spansToRichText(spans, nullptr, 1)));
    EXPECT_NE(written.find(paragraphs), std::string::npos) << written;
}

TEST_F(RichTextTest, FontsWithoutEndLeaveNamesForOtherDocuments)
{
    std::string body = "<body><p>";
    for (int i = 0; i < 70'000; ++i)
        body += "<span style=\"font-family:Unheard" + std::to_string(i) + "\">a</span>";
    // Neighbouring names differ, so no two spans can merge, and the one letter in each adds up to
    // the 70,000 bytes expected below.
    HostCab spans = keep(richTextToSpans(newText(body + "</p></body>"), nullptr));
    EXPECT_EQ(toUTF8(keep(spansToPlainText(spans))).size(), 70'000u);
    EXPECT_GT(countFreeAtoms(), 30'000u);
}

}
}
