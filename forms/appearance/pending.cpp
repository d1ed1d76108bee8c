#include "forms/appearance/measured_font.h"
#include "forms/appearance/text_measuring.h"
#include "forms/appearance/xfa_field_text.h"

#include <algorithm>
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

// Lines end at spaces and carriage returns.
int BreakTextIntoLines(
    const FormString& text, PDFont font, Fixed width, std::vector<FormString>& lines, int limit)
{
    const std::u16string units = GetFormStringUnits(text);
    const auto piece = [&](std::size_t start, std::size_t end) {
        std::string bytes{"\xFE\xFF"};
        for (std::size_t i = start; i < end; ++i)
            bytes.append({static_cast<char>(units[i] >> 8), static_cast<char>(units[i])});
        return FormString{std::string_view{bytes}, FormString::utf16};
    };
    int count = 0;
    std::size_t start = 0;
    do {
        std::size_t end = start;
        for (std::size_t next = start; next < units.size();) {
            next = std::min(units.find_first_of(u" \r", next), units.size() - 1) + 1;
            if (end > start && MeasureTextWidth(piece(start, next), font, false) > width)
                break;
            end = next;
            if (units[next - 1] == u'\r')
                break;
        }
        lines.push_back(piece(start, end));
        start = end;
    } while (++count != limit && start < units.size());
    return count;
}

int CountTextLines(const FormString& text, PDFont font, Fixed width, int limit)
{
    std::vector<FormString> lines;
    return BreakTextIntoLines(text, font, width, lines, limit);
}

// No document has an XFA form.
void GetXFAFieldTextAttrs(PDDoc, const XFANode&, TextEditAttrs&, bool) { }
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
