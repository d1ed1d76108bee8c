#include "forms/appearance/font_text_encoding.h"
#include "forms/appearance/text_measuring.h"
#include "forms/appearance/xfa_field_text.h"

#include "pellumo/api/core_tool.h"

#include <algorithm>
#include <string>
#include <string_view>

Fixed MeasureTextWidth(const FormString& text, PDFont font, bool withTrailingBlanks)
{
    FormString codes = text;
    ConvertFormStringForFont(codes, font);
    std::string_view bytes = codes.bytes();
    if (codes.kind() == FormString::utf16)
        bytes.remove_prefix(2);
    if (!withTrailingBlanks)
        while (
            !bytes.empty() && (bytes.back() == ' ' || bytes.back() == '\r' || bytes.back() == '\n'))
            bytes.remove_suffix(1);
    FontMeasurer* measurer = CoreTool.newFontMeasurer(font);
    const char* start = bytes.data();
    const auto count = static_cast<std::int32_t>(bytes.size());
    const Fixed width = measurer->measure(measurer, &start, &count);
    measurer->release(measurer);
    return width;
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
