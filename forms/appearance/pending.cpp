#include "forms/appearance/measured_font.h"
#include "forms/appearance/text_measuring.h"
#include "forms/appearance/xfa_field_text.h"

#include <limits>
#include <string>
#include <string_view>

Fixed MeasureTextWidth(const FormString& text, PDFont font, bool withTrailingBlanks)
{
    const MeasuredFont& measured = MeasuredFont::get(font);
    Fixed width = 0, trailing = 0;
    for (const char16_t unit : GetFormStringUnits(text)) {
        const Fixed advance = measured.widthOf(unit);
        const bool isBlank = unit == u' ' || unit == u'\r' || unit == u'\n';
        trailing = isBlank ? trailing + advance : 0;
        width += advance;
    }
    return withTrailingBlanks ? width : width - trailing;
}

// Lines end at carriage returns, after spaces and beside ideographs; a word that is wider than all
// of a line wherever that is full.
int BreakTextIntoLines(
    const FormString& text, PDFont font, Fixed width, std::vector<FormString>& lines, int limit)
{
    const std::u16string units = GetFormStringUnits(text);
    const auto appendLine = [&](std::size_t start, std::size_t end) {
        std::string bytes{"\xFE\xFF"};
        for (std::size_t i = start; i < end; ++i)
            bytes.append({static_cast<char>(units[i] >> 8), static_cast<char>(units[i])});
        lines.emplace_back(std::string_view{bytes}, FormString::utf16);
    };
    const auto isIdeograph = [](char16_t unit) { return unit >= 0x2E80 && unit < 0xA000; };
    const MeasuredFont& measured = MeasuredFont::get(font);
    const int most = limit ? limit : std::numeric_limits<int>::max();
    int count = 0;
    std::size_t start = 0, canEnd = 0;
    std::int64_t used = 0;
    for (std::size_t i = 0; i < units.size() && count < most; ++i) {
        const char16_t unit = units[i];
        if (isIdeograph(unit))
            canEnd = i;
        used += measured.widthOf(unit);
        const bool isFull = used > width && unit != u' ' && unit != u'\r' && i > start;
        if (unit == u'\r' || isFull) {
            const std::size_t end = !isFull ? i + 1 : canEnd > start ? canEnd : i;
            appendLine(start, end);
            ++count;
            start = canEnd = end;
            used = 0;
            i = end - 1; // what follows is measured again
        } else if (unit == u' ' || isIdeograph(unit)) {
            canEnd = i + 1;
        }
    }
    if (count < most && (start < units.size() || units.empty())) {
        appendLine(start, units.size());
        ++count;
    }
    return count;
}

int CountTextLines(const FormString& text, PDFont font, Fixed width, int limit)
{
    std::vector<FormString> lines;
    return BreakTextIntoLines(text, font, width, lines, limit);
}

// No document has an XFA form.
void GetXFAFieldTextAttrs(PDDoc, const XFANode&, TextEditAttrs&, bool) { }
std::uint32_t GetXFAZeroDigit(const XFANode&)
{
    return U'0';
}
void GetXFACaptionTextAttrs(PDDoc, const XFANode&, TextEditAttrs&) { }
FixedRect GetXFAMarginInsets(const XFANode&)
{
    return {};
}
bool GetXFAWidgetInsets(PDDoc, const XFANode&, std::uint32_t, FixedRect&)
{
    return false;
}
XFABoxModel FindWidgetBoxModel(PDDoc, std::uint32_t)
{
    return {};
}
void CopyLaidOutRichText(
    const xqTextPosn&, const xqTextPosn&, TextEditAttrs&, FormString&, bool, PDDoc)
{
}
