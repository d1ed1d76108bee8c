#include "pellumo/ui/text_style.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"

#include <expat.h>

#include <algorithm>
#include <cstring>
#include <exception>
#include <memory>

// Rich text is an XHTML body of paragraphs with spans of text in them. The same as spans is a
// cabinet whose entries "0", "1" and so on are cabinets with a text and the attributes that all of
// it has. Each paragraph but the last ends with a carriage return.

namespace pellumo::ui {
namespace {

struct Span {
    std::string text;
    TextStyle style;
};

constexpr std::string_view blanks = " \t\r\n";
constexpr std::string_view noBreakSpace = "\xC2\xA0";

// XHTML takes several blanks for one. Blanks that shall stay are written as no-break spaces in
// spans with this style, which makes them blanks again.
constexpr std::string_view spaceRun = "xfa-spacerun:yes";

class RichTextReader {
public:
    explicit RichTextReader(const TextStyle& style)
        : open_{{style, false}}
    {
    }

    // False when the text is no rich text.
    bool read(const std::string& text)
    {
        const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser{
            XML_ParserCreate("UTF-8"), XML_ParserFree};
        if (!parser)
            raiseError(errOutOfMemory);
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* reader, const char* name, const char** attributes) {
                of(reader).keepFailure([&] { of(reader).startElement(name, attributes); });
            },
            [](void* reader, const char* name) {
                of(reader).keepFailure([&] { of(reader).endElement(name); });
            });
        XML_SetCharacterDataHandler(parser.get(), [](void* reader, const char* text, int length) {
            of(reader).keepFailure([&] {
                of(reader).addText({text, static_cast<std::size_t>(length)});
            });
        });
        const auto status
            = XML_Parse(parser.get(), text.data(), static_cast<int>(text.size()), true);
        if (failure_)
            std::rethrow_exception(failure_);
        return status == XML_STATUS_OK && isBody_;
    }

    std::vector<Span> takeSpans() { return std::move(spans_); }

private:
    struct Element {
        TextStyle style;
        bool isSpaceRun;
    };

    static RichTextReader& of(void* reader) { return *static_cast<RichTextReader*>(reader); }

    // Exceptions must not pass through the parser.
    template <class Work> void keepFailure(Work&& work)
    {
        try {
            if (!failure_)
                work();
        } catch (...) {
            failure_ = std::current_exception();
        }
    }

    static std::string_view localName(std::string_view name)
    {
        return name.substr(name.find(':') + 1);
    }

    void startElement(std::string_view qualifiedName, const char** attributes)
    {
        const std::string_view name = localName(qualifiedName);
        if (open_.size() == 1)
            isBody_ = name == "body";
        Element element = open_.back();
        if (name == "b")
            element.style.weight = 700;
        else if (name == "i")
            element.style.posture = "italic";
        else if (name == "sub")
            element.style.subscript = true;
        else if (name == "sup")
            element.style.superscript = true;
        for (; attributes[0]; attributes += 2)
            if (std::strcmp(attributes[0], "style") == 0) {
                applyCSS(element.style, attributes[1]);
                element.isSpaceRun |= std::strstr(attributes[1], spaceRun.data()) != nullptr;
            }
        open_.push_back(std::move(element));
        if (name == "p")
            startParagraph();
        else if (name == "br")
            endLine();
    }

    void endElement(std::string_view name)
    {
        open_.pop_back();
        if (localName(name) != "p")
            return;
        dropLastBlank();
        paragraphEnded_ = true;
    }

    void startParagraph()
    {
        if (paragraphEnded_)
            endLine();
        paragraphEnded_ = false;
        if (spans_.empty())
            spans_.push_back({{}, open_.back().style}); // so that an empty text has a style too
    }

    void endLine()
    {
        dropLastBlank();
        if (spans_.empty())
            spans_.push_back({{}, open_.back().style});
        spans_.back().text += '\r';
        blankCounts_ = false;
    }

    void dropLastBlank()
    {
        if (endsWithBlank_)
            spans_.back().text.pop_back();
        endsWithBlank_ = false;
    }

    void addText(std::string_view text)
    {
        if (open_.back().isSpaceRun) {
            for (std::size_t i = text.find(noBreakSpace); i != text.npos;
                 i = text.find(noBreakSpace, i + noBreakSpace.size()))
                append(" ");
            return;
        }
        while (!text.empty()) {
            const std::size_t length = std::min(text.find_first_of(blanks), text.size());
            if (length > 0) {
                if (paragraphEnded_)
                    startParagraph();
                append(text.substr(0, length));
            } else if (blankCounts_ && !paragraphEnded_) {
                append(" ");
                blankCounts_ = false;
                endsWithBlank_ = true;
            }
            text.remove_prefix(
                length > 0 ? length : std::min(text.find_first_not_of(blanks), text.size()));
        }
    }

    void append(std::string_view text)
    {
        const TextStyle& style = open_.back().style;
        if (spans_.empty() || (spans_.back().style != style && !spans_.back().text.empty()))
            spans_.push_back({{}, style});
        spans_.back().style = style;
        spans_.back().text += text;
        blankCounts_ = true;
        endsWithBlank_ = false;
    }

    std::vector<Element> open_; // the first is what the body inherits
    std::vector<Span> spans_;
    std::exception_ptr failure_;
    bool isBody_ = false;
    bool paragraphEnded_ = false;
    bool blankCounts_ = false; // not where a line begins, and not after another one
    bool endsWithBlank_ = false;
};

std::vector<Span> spansFromCab(HostCab cabinet)
{
    std::vector<Span> spans;
    for (int i = 0; HostCab span = text::getCabCab(cabinet, std::to_string(i).c_str()); ++i)
        spans.push_back({toUTF8(text::getCabText(span, "text")), styleFromCab(span)});
    return spans;
}

HostCab cabFromSpans(const std::vector<Span>& spans)
{
    HostCab cabinet = text::newCab();
    for (std::size_t i = 0; i < spans.size(); ++i) {
        HostCab span = text::newCab();
        text::putCabText(span, "text", text::newTextFromString(spans[i].text.c_str(), 2));
        putIntoCab(span, spans[i].style);
        if (spans[i].text.ends_with('\r'))
            text::putCabBool(span, "endParagraph", true);
        text::putCabCab(cabinet, std::to_string(i).c_str(), span);
    }
    return cabinet;
}

std::vector<std::vector<Span>> paragraphsOf(const std::vector<Span>& spans)
{
    std::vector<std::vector<Span>> paragraphs{{}};
    for (const auto& [text, style] : spans)
        for (std::size_t start = 0;;) {
            const std::size_t end = text.find('\r', start);
            paragraphs.back().push_back({text.substr(start, end - start), style});
            if (end == text.npos)
                break;
            start = end + 1;
            paragraphs.emplace_back();
        }
    return paragraphs;
}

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

// The text with its line ends, and with its blanks so that all of them stay.
std::string toXHTML(const std::string& text)
{
    std::string xhtml;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool standsAlone
            = i > 0 && text[i - 1] != ' ' && i + 1 < text.size() && text[i + 1] != ' ';
        if (text[i] == '\n')
            xhtml += "<br/>";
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
    const auto alignment
        = paragraph.empty() ? std::nullopt : difference(paragraph.front().style, base).alignment;
    std::string text = open("p", alignment ? "text-align:" + *alignment : "");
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

HostCab richTextToSpans(HostText richText, HostCab defaultStyle)
{
    const std::string text = toUTF8(richText);
    const TextStyle style = styleFromCab(defaultStyle);
    RichTextReader reader{style};
    if (reader.read(text))
        return cabFromSpans(reader.takeSpans());
    // Text without markup is all of one style.
    return cabFromSpans(text.empty() ? std::vector<Span>{} : std::vector{Span{text, style}});
}

HostText spansToPlainText(HostCab spans)
{
    std::string text;
    for (const Span& span : spansFromCab(spans))
        text += span.text;
    return text::newTextFromString(text.c_str(), 2);
}

HostText spansToRichText(HostCab spans, HostCab defaultStyle, std::int32_t)
{
    const TextStyle base = styleFromCab(defaultStyle);
    std::string text
        = "<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\" "
          "xmlns:xfa=\"http://www.xfa.org/schema/xfa-data/1.0/\" xfa:APIVersion=\"Pellumo:1.0\" "
          "xfa:spec=\"2.0.2\">";
    for (const auto& paragraph : paragraphsOf(spansFromCab(spans)))
        text += toXHTML(paragraph, base);
    return text::newTextFromString((text + "</body>").c_str(), 2);
}

}
