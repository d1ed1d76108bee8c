/*
 * Converts between rich text, cabinets of spans, plain text and RTF. Each conversion goes through
 * a vector of Span: the markup reader or spansFromCab makes it, and cabFromSpans or a writer
 * consumes it. The writers first have paragraphsOf split the spans at carriage returns. XHTML
 * states only what differs from a default style, so it must be read with the same default to give
 * the same spans.
 */
#include "pellumo/support/memory.h"
#include "pellumo/ui/rich_text_reader.h"
#include "pellumo/ui/rtf_writer.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "system/pasteboard.h"

#include <algorithm>
#include <charconv>

// Rich text is an XHTML body of paragraphs with spans of text in them. The same as spans is a
// cabinet whose entries "0", "1" and so on are cabinets with a text and the attributes that all of
// it has. Each paragraph but the last ends with a carriage return.

namespace pellumo::ui {
namespace {

// Scripts put in the values of fields, which may be numbers.
std::string textOfSpan(HostCab span)
{
    if (text::getCabValueType(span, "text") != CabType::real)
        return toUTF8(text::getCabText(span, "text"));
    // Fixed notation has no exponent, so the largest doubles take 309 digits and the smallest some
    // 325 places, with a sign and a point besides. to_chars writes no terminator, which is why the
    // string ends at the returned pointer.
    char digits[400];
    const double number = text::getCabDouble(span, "text", 0);
    return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr};
}

// Stops at the first number that is missing: entries "0", "1" and "3" give two spans.
std::vector<Span> spansFromCab(HostCab cabinet)
{
    std::vector<Span> spans;
    for (int i = 0; HostCab span = text::getCabCab(cabinet, std::to_string(i).c_str()); ++i)
        spans.push_back({textOfSpan(span), styleFromCab(span)});
    return spans;
}

// Without a second argument each call makes a new cabinet. With one, the spans are put into the
// caller's cabinet, which is also the result.
HostCab cabFromSpans(const std::vector<Span>& spans, HostCab cabinet = text::newCab())
{
    for (std::size_t i = 0; i < spans.size(); ++i) {
        HostCab span = text::newCab();
        text::putCabText(span, "text", text::newTextFromString(spans[i].text.c_str(), 2));
        putIntoCab(span, spans[i].style);
        // Tells a reader of the cabinet where a paragraph ends. Only a return at the very end of
        // the span counts here.
        if (spans[i].text.ends_with('\r'))
            text::putCabBool(span, "endParagraph", true);
        text::putCabCab(cabinet, std::to_string(i).c_str(), span);
    }
    return cabinet;
}

// There is at least one paragraph, and a return opens the next: "a\rb" gives a and b, while "a\r"
// gives a and a paragraph without spans.
std::vector<std::vector<Span>> paragraphsOf(const std::vector<Span>& spans)
{
    std::vector<std::vector<Span>> paragraphs{{}};
    for (const auto& [text, style] : spans)
        for (std::size_t start = 0; start < text.size();) {
            const std::size_t end = std::min(text.find('\r', start), text.size());
            // Two returns in a row push an empty piece. It keeps the style of the empty paragraph,
            // from which toXHTML takes the alignment.
            paragraphs.back().push_back({text.substr(start, end - start), style});
            if (end < text.size())
                paragraphs.emplace_back();
            start = end + 1;
        }
    return paragraphs;
}

// Quotes are replaced too, because open puts the result into an attribute between double quotes.
std::string escape(std::string_view text)
{
    std::string escaped;
    for (const char c : text)
        switch (c) {
        case '&':
            escaped += "&amp;";
            break;
        case '<':
            escaped += "&lt;";
            break;
        case '>':
            escaped += "&gt;";
            break;
        case '"':
            escaped += "&quot;";
            break;
        default:
            escaped += c;
        }
    return escaped;
}

// The text with its line ends and tabs, and with its blanks so that all of them stay.
std::string toXHTML(const std::string& text)
{
    std::string xhtml;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // XML readers may merge or drop blanks. Only one between two other characters stays plain,
        // as in "a b"; both in "a  b" become no-break spaces in a span. Only this text is looked
        // at, so a blank at the edge of a span is marked even if the next span starts with a
        // letter.
        const bool standsAlone
            = i > 0 && text[i - 1] != ' ' && i + 1 < text.size() && text[i + 1] != ' ';
        if (text[i] == '\n')
            xhtml += "<br/>";
        else if (text[i] == '\t')
            xhtml.append("<span style=\"").append(tabCount).append("1\"/>");
        else if (text[i] == ' ' && !standsAlone)
            xhtml.append("<span style=\"")
                .append(spaceRun)
                .append("\">")
                .append(noBreakSpace)
                .append("</span>");
        else
            xhtml += escape({&text[i], 1});
    }
    return xhtml;
}

std::string open(const char* element, const std::string& css)
{
    return "<" + std::string{element} + (css.empty() ? "" : " style=\"" + escape(css) + "\"") + ">";
}

std::string toXHTML(const std::vector<Span>& paragraph, const TextStyle& base)
{
    // The alignment belongs to the paragraph element, so that of the first span decides for all. A
    // paragraph without spans has none to ask.
    const auto alignment
        = paragraph.empty() ? std::nullopt : difference(paragraph.front().style, base).alignment;
    std::string text = open("p", alignment ? "text-align:" + *alignment : "");
    // Empty pieces write no span, but the paragraph element is still written, so blank lines stay.
    for (const Span& span : paragraph)
        if (!span.text.empty())
            text += open("span", toCSS(difference(span.style, base))) + toXHTML(span.text)
                + "</span>";
    return text + "</p>";
}

}

HostCab parseDefaultStyle(HostText style)
{
    TextStyle parsed;
    applyCSS(parsed, toUTF8(style));
    HostCab cabinet = text::newCab();
    putIntoCab(cabinet, parsed);
    return cabinet;
}

// The default style goes to the reader with the markup, and is the whole style of text that has
// none. Empty text gives a cabinet without spans, not one with an empty span.
HostCab richTextToSpans(HostText richText, HostCab defaultStyle)
{
    const std::string text = toUTF8(richText);
    const TextStyle style = styleFromCab(defaultStyle);
    if (const auto spans = readRichText(text, style))
        return cabFromSpans(*spans);
    // Text without markup is all of one style.
    return cabFromSpans(text.empty() ? std::vector<Span>{} : std::vector{Span{text, style}});
}

// The carriage returns are part of the spans' text, so paragraphs stay apart without anything put
// between them.
HostText spansToPlainText(HostCab spans)
{
    std::string text;
    for (const Span& span : spansFromCab(spans))
        text += span.text;
    return text::newTextFromString(text.c_str(), 2);
}

HostText spansToRichText(HostCab spans, HostCab defaultStyle, std::int32_t)
{
    // An attribute equal to this base is left out of the markup, which keeps only what the person
    // changed.
    const TextStyle base = styleFromCab(defaultStyle);
    std::string text
        = "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\" "
          "xmlns:xfa=\"http://www.xfa.org/schema/xfa-data/1.0/\" xfa:APIVersion=\"Pellumo:1.0\" "
          "xfa:spec=\"2.0.2\">";
    for (const auto& paragraph : paragraphsOf(spansFromCab(spans)))
        text += toXHTML(paragraph, base);
    return text::newTextFromString((text + "</body>").c_str(), 2);
}

// Unlike richTextToSpans, this takes text that can't be read as markup for a failure: it returns
// false and leaves the cabinet as it was.
bool parseRichTextXML(HostText xml, HostCab cabinet)
{
    const auto spans = readRichText(toUTF8(xml), styleFromCab(nullptr));
    return spans && cabFromSpans(*spans, cabinet);
}

// Puts the whole text in as one span of the default style. Without text on the pasteboard, the
// cabinet stays as it was.
void readPasteboardRichText(HostCab spans)
{
    if (const auto text = os::generalPasteboard().get(os::stringFlavour); text && !text->empty())
        cabFromSpans({Span{*text}}, spans);
}

char* newAttributedStringFromRichValue(HostCab spans)
{
    return copyForCaller(writeRTF(paragraphsOf(spansFromCab(spans))));
}

// Having no default style gives the same base that parseRichTextXML reads with, so what is left
// out here is filled in there.
HostText writeRichTextXML(HostCab spans)
{
    return spansToRichText(spans, nullptr, 0);
}

}
