/*
 * Turns form text into the codes of a font and appends them to the content as a PDF string. The
 * text goes to UTF-16, loses its line breaks, has some signs replaced for certain CJK fonts, and
 * is then converted for the font. The kind that comes out decides between a hexadecimal and an
 * ordinary string.
 */
#include "forms/fields/appearance/content/content_writer.h"

#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/font_text_encoding.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

// Text on its way into page content.

namespace {

struct Substitution {
    char16_t from, to;
};

constexpr Substitution yenForBackslash[] = {{u'\\', u'\u00A5'}};
constexpr Substitution fullWidthKorean[]
    = {{u'\u00A5', u'\uFFE5'}, {u'\\', u'\uFFE6'}, {u'\u00A3', u'\uFFE1'}};
constexpr Substitution wonForBackslash[] = {{u'\\', u'\uFFE6'}};
constexpr Substitution fullWidthPound[] = {{u'\u00A3', u'\uFFE1'}};

// CJK fonts show other signs than the characters say, by an old custom. This is about what is
// written; measuring has a table of its own.
std::span<const Substitution> substitutionsFor(PDFont font)
{
    std::string_view collection, encoding;
    // An error from the host is dropped on purpose: names not read by then stay empty, and the
    // text is written without substitutions, as it is with no font.
    tryHost([&] {
        // A string_view must not be made from a null pointer.
        const auto view = [](const char* name) { return name ? name : std::string_view{}; };
        if (font)
            collection = view(Core.getAtomString(PDModel.getFontCIDCollection(font)));
        if (!collection.empty())
            encoding = view(PDModel.getFontEncodingName(font));
    });
    const bool isUnicode
        = encoding.find("UCS2") != encoding.npos || encoding.find("UTF16") != encoding.npos;
    if (collection.ends_with("-Japan1") && isUnicode)
        return yenForBackslash;
    if (collection.ends_with("-Korea1") && isUnicode)
        return fullWidthKorean;
    if (collection.ends_with("-Korea1") && (encoding == "KSCms-UHC-H" || encoding == "KSCpc-EUC-H"))
        return wonForBackslash;
    if (collection.ends_with("-GB1") && isUnicode)
        return fullWidthPound;
    return {};
}

FormString ConvertTextForFont(const FormString& text, PDFont font)
{
    FormString line = text;
    line.convertTo(FormString::utf16);
    const std::span<const Substitution> substitutions = substitutionsFor(font);
    const std::string_view units = line.bytes();
    std::string shown;
    // Two bytes make a unit, the high one first. A single byte left at the end is ignored.
    for (std::size_t i = 0; i + 1 < units.size(); i += 2) {
        auto unit = static_cast<char16_t>(
            static_cast<unsigned char>(units[i]) << 8 | static_cast<unsigned char>(units[i + 1]));
        if (unit == u'\n' || unit == u'\r')
            continue;
        for (const Substitution& substitution : substitutions)
            if (unit == substitution.from) {
                unit = substitution.to;
                // One replacement per unit, so that a replaced sign is not looked up again.
                break;
            }
        shown.append({static_cast<char>(unit >> 8), static_cast<char>(unit)});
    }
    line.setBytes(shown, FormString::utf16);
    ConvertFormStringForFont(line, font);
    return line;
}

}

void ContentWriter::appendCodes(const FormString& text, PDFont font)
{
    const FormString codes = ConvertTextForFont(text, font);
    // The first two of the UTF-16 bytes are not part of what is written.
    if (codes.kind() == FormString::utf16)
        AppendPDFHexString(content_, codes.bytes().substr(2));
    else
        AppendPDFString(content_, codes.bytes());
}
