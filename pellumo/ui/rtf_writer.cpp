/*
 * Writes paragraphs of spans as an RTF document. The body is built first, and while it grows, the
 * fonts and colours it meets are entered into two tables, to which it refers by position. finish
 * then puts the tables ahead of the body, where a reader expects them. So finish comes last, and
 * entries are only added at the end of a table: moving one would falsify numbers already written.
 */
#include "pellumo/ui/rtf_writer.h"

#include "pellumo/text/encodings.h"

#include <algorithm>
#include <cmath>

namespace pellumo::ui {
namespace {

std::string escape(const std::string& text)
{
    constexpr std::int32_t utf8 = 2;
    std::string rtf;
    for (const char16_t unit : decodeUnicode(text, utf8))
        if (unit == '\\' || unit == '{' || unit == '}')
            rtf += {'\\', static_cast<char>(unit)};
        else if (unit == '\t')
            rtf += "\\tab ";
        else if (unit == '\n')
            rtf += "\\line ";
        else if (unit >= ' ' && unit < 0x7F)
            rtf += static_cast<char>(unit);
        else
            rtf += "\\u" + std::to_string(static_cast<std::int16_t>(unit)) + "?";
    return rtf;
}

// Rounded, and within 0 and the most; 0 for what is no number.
std::string wholeNumber(double value, double most)
{
    // NaN fails the comparison, and the cap comes before lround, so even infinity gives the most.
    return std::to_string(value > 0 ? std::lround(std::min(value, most)) : 0);
}

class Writer {
public:
    void addParagraph(const std::vector<Span>& spans)
    {
        const std::string alignment
            = spans.empty() ? "" : spans.front().style.alignment.value_or("");
        // \par stands between paragraphs, so the last has none; \pard drops the alignment of the
        // one before.
        body_ += body_.empty() ? "\\pard" : "\\par\n\\pard";
        body_ += alignment == "center" ? "\\qc"
            : alignment == "right"     ? "\\qr"
            : alignment == "justify"   ? "\\qj"
                                       : "\\ql";
        // The braces and \plain keep a span's style from reaching the next one.
        for (const Span& span : spans)
            if (!span.text.empty())
                body_ += "{\\plain" + controlsOf(span.style) + " " + escape(span.text) + "}";
    }

    std::string finish() const
    {
        std::string rtf = "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0{\\fonttbl";
        for (std::size_t i = 0; i < fonts_.size(); ++i)
            rtf += "{\\f" + std::to_string(i) + "\\fnil " + escape(fonts_[i]) + ";}";
        rtf += "}{\\colortbl";
        for (const std::string& color : colors_)
            rtf += color + ";";
        return rtf + "}\n" + body_ + "}";
    }

private:
    static std::string numberIn(std::vector<std::string>& table, const std::string& entry)
    {
        auto found = std::ranges::find(table, entry);
        if (found == table.end())
            found = table.insert(found, entry);
        return std::to_string(found - table.begin());
    }

    std::string controlsOf(const TextStyle& style)
    {
        std::string controls;
        if (!style.families.empty()) {
            std::string name = style.families.front();
            std::erase(name, ';'); // ends an entry of the table
            controls += "\\f" + numberIn(fonts_, name);
        }
        // \fs counts half points: 12.5 becomes 25.
        if (style.size)
            controls += "\\fs" + wholeNumber(*style.size * 2, 32767);
        if (style.color) {
            const auto part = [&](int i) { return wholeNumber((*style.color)[i] * 255, 255); };
            controls += "\\cf"
                + numberIn(colors_, "\\red" + part(0) + "\\green" + part(1) + "\\blue" + part(2));
        }
        // An empty optional is less than 500 and unequal to the other values, so what is not said
        // adds nothing.
        for (const auto& [isOn, control] :
            {std::pair{style.weight > 500, "\\b"}, {style.posture == "italic", "\\i"},
                {style.underline == true, "\\ul"}, {style.strikethrough == true, "\\strike"},
                {style.superscript == true, "\\super"}, {style.subscript == true, "\\sub"}})
            if (isOn)
                controls += control;
        return controls;
    }

    // Entry 0 is the one that \deff0 names, for text without a family.
    std::vector<std::string> fonts_{"Helvetica"};
    std::vector<std::string> colors_{""}; // the first is the reader's own
    std::string body_;
};

}

std::string writeRTF(const std::vector<std::vector<Span>>& paragraphs)
{
    Writer writer;
    for (const auto& paragraph : paragraphs)
        writer.addParagraph(paragraph);
    return writer.finish();
}

}
