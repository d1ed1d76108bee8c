/*
 * Turns an XHTML body into a flat list of styled spans in one expat pass. Open elements form a
 * stack on which a child starts as a copy of its parent, so styles inherit, and text is appended
 * under the style on top. The end of a paragraph is only noted; its carriage return is written
 * when the next content arrives, so the last paragraph gets none. Blanks are collapsed through
 * flags that outlive a callback, as expat may hand over one text in pieces. Exceptions are held
 * back during the parse and rethrown after it.
 */
#include "pellumo/ui/rich_text_reader.h"

#include "pellumo/api/packed_data.h"
#include "pellumo/core/errors.h"
#include "system/evaluation_time.h"

#include <expat.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>
#include <utility>

namespace pellumo::ui {
namespace {

constexpr std::string_view blanks = " \t\r\n";
constexpr int mostTabs = 16; // of one element

class RichTextReader {
public:
    explicit RichTextReader(const TextStyle& style)
        : open_{{style}}
    {
    }

    // False when the text is no rich text.
    bool read(const std::string& text)
    {
        // The deleter frees the parser on every way out, the rethrow below included.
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
        // Looked at before the status: an error of our own must not pass for a text that is no
        // rich text.
        if (failure_)
            std::rethrow_exception(failure_);
        return status == XML_STATUS_OK && isBody_;
    }

    std::vector<Span> takeSpans() { return std::move(spans_); }

private:
    struct Element {
        TextStyle style;
        bool isSpaceRun = false;
        bool isTab = false; // whatever stands in it
    };

    static RichTextReader& of(void* reader) { return *static_cast<RichTextReader*>(reader); }

    // Exceptions must not pass through the parser.
    template <class Work> void keepFailure(Work&& work)
    {
        // After the first failure the remaining callbacks do nothing, since the parse runs on and
        // the stack may no longer match the elements.
        try {
            if (!failure_)
                work();
        } catch (...) {
            failure_ = std::current_exception();
        }
    }

    static std::string_view localName(std::string_view name)
    {
        // Without a colon find gives npos, and npos + 1 is 0, which keeps the whole name.
        return name.substr(name.find(':') + 1);
    }

    void startElement(std::string_view qualifiedName, const char** attributes)
    {
        const std::string_view name = localName(qualifiedName);
        // Only the root meets a stack that holds just the given style.
        if (open_.size() == 1)
            isBody_ = name == "body";
        Element element = open_.back();
        int count = 0;
        if (name == "b")
            element.style.weight = 700;
        else if (name == "i")
            element.style.posture = "italic";
        else if (name == "sub")
            element.style.subscript = true;
        else if (name == "sup")
            element.style.superscript = true;
        // The style attribute comes after the tag's own effect and so wins: a b element with
        // font-weight:normal ends at 400.
        for (; attributes[0]; attributes += 2)
            if (std::strcmp(attributes[0], "style") == 0) {
                applyCSS(element.style, attributes[1]);
                element.isSpaceRun |= std::strstr(attributes[1], spaceRun.data()) != nullptr;
                // The exchange stands last so that it marks spans alone. A tab span inside another
                // finds the mark set and adds no tabs of its own.
                if (const char* tabs = std::strstr(attributes[1], tabCount.data());
                    tabs && name == "span" && !std::exchange(element.isTab, true))
                    count = std::clamp(std::atoi(tabs + tabCount.size()), 0, mostTabs);
            }
        // Pushed before tabs or line ends are added, as these take their style from the top of the
        // stack.
        open_.push_back(std::move(element));
        if (count > 0)
            addTabs(static_cast<std::size_t>(count));
        // A p that opens its li finds no paragraph ended, so the pair makes one line, not two.
        if (isParagraph(name))
            startParagraph();
        else if ((name == "ul" || name == "ol") && (blankCounts_ || endsWithBlank_))
            endParagraph(); // of the item that the list is in
        else if (name == "br")
            endLine();
    }

    void endElement(std::string_view name)
    {
        open_.pop_back();
        if (isParagraph(localName(name)))
            endParagraph();
    }

    static bool isParagraph(std::string_view name) { return name == "p" || name == "li"; }

    void endParagraph()
    {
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
        // The flag promises that the last span ends in the one blank that addText put there.
        if (endsWithBlank_)
            spans_.back().text.pop_back();
        endsWithBlank_ = false;
    }

    // Writers mix plain blanks with the no-break ones, and each counts. Line ends are only layout.
    void addSpaceRun(std::string_view text)
    {
        while (!text.empty()) {
            const bool isNoBreak = text.starts_with(noBreakSpace);
            if (text.front() != '\n' && text.front() != '\r')
                append(isNoBreak ? " " : text.substr(0, 1));
            text.remove_prefix(isNoBreak ? noBreakSpace.size() : 1);
        }
    }

    void addTabs(std::size_t count)
    {
        if (paragraphEnded_)
            startParagraph();
        append(std::string(count, '\t'));
    }

    void addText(std::string_view text)
    {
        if (open_.back().isTab)
            return;
        if (open_.back().isSpaceRun)
            return addSpaceRun(text);
        // Takes a word or a run of blanks in turn. "one\n  line " gives "one", one blank, "line"
        // and a blank that the paragraph's end removes.
        while (!text.empty()) {
            const std::size_t length = std::min(text.find_first_of(blanks), text.size());
            if (length > 0) {
                if (paragraphEnded_)
                    startParagraph();
                append(text.substr(0, length));
            } else if (blankCounts_ && !paragraphEnded_) {
                append(" ");
                // Set after append, which has just set both flags the other way.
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
        // An empty last span is not left behind but takes the new style, so the placeholder from
        // startParagraph becomes the first real span.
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

}

std::optional<std::vector<Span>> readRichText(const std::string& text, const TextStyle& style)
{
    // Any number of fields may share one long text.
    const os::EvaluationTime time;
    // Running out of time is an error and not nullopt, which would mean that the text is no rich
    // text.
    if (os::EvaluationTime::isUp())
        raiseError(errDecodesTooLarge);
    RichTextReader reader{style};
    return reader.read(text) ? std::optional{reader.takeSpans()} : std::nullopt;
}

}
