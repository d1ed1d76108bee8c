/*
 * Works out the character widths of a device's font, keyed by the codes of the encoding in which
 * the font is driven. ReadDeviceFontWidths maps the encoding names to the engine's ids and then
 * takes one of two ways. A written list goes through parseCharWidths, which converts each code
 * from the list's encoding to the font's own; without a list, a font of fixed pitch gets its
 * default width for the whole code space.
 */
#include "forms/xfa/config/fonts/device_fonts.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/locale/char_converter.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <algorithm>
#include <charconv>

namespace {

// Codes have at most two bytes. The count itself is no code and so can stand for those that are
// too large.
constexpr std::size_t codeCount = 0x10000;

using XDC = XFACharEncoding;
using ID = FontEncodingId;
constexpr std::pair<XDC, FontEncodingId> deviceEncodings[] = {{XDC::ISO_8859_1, ID::latin1},
    {XDC::ISO_8859_2, ID::latin2}, {XDC::ISO_8859_5, ID::cyrillic}, {XDC::ISO_8859_6, ID::arabic},
    {XDC::ISO_8859_7, ID::greek}, {XDC::ISO_8859_8, ID::hebrew}, {XDC::ISO_8859_9, ID::turkish},
    {XDC::Shift_JIS, ID::shiftJIS}, {XDC::KSC_5601, ID::ksc5601}, {XDC::BIG_5, ID::big5},
    {XDC::HKSCS_BIG5, ID::hkscsBig5}, {XDC::GBK, ID::gbk}, {XDC::UTF_8, ID::utf8},
    {XDC::UTF_16, ID::utf16}, {XDC::UCS_2, ID::ucs2}, {XDC::fontSpecific, ID::fontSpecific},
    {XDC::JIS2004, ID::jis2004}};

// The code that the text begins with; codeCount for all that are too large.
std::size_t parseCode(std::string_view text)
{
    // Reading stops at the first character that is no digit: "65-90:6pt" gives 65. Text without
    // leading digits leaves the 0.
    std::size_t code = 0;
    const std::errc error = std::from_chars(text.data(), text.data() + text.size(), code).ec;
    // On overflow from_chars leaves the 0 in place, which would pass for a real code, so that case
    // is told apart by the error.
    return error == std::errc::result_out_of_range ? codeCount : std::min(code, codeCount);
}

// Nothing for a character that the target lacks: its width is not that of the question mark.
std::optional<std::uint64_t> ConvertCharCode(
    std::size_t code, const xqCharConverter* source, const xqCharConverter* target)
{
    if (!source || !target || source == target)
        return code;
    std::string bytes;
    // The converter expects bytes, high byte first. 0x41 becomes 00 41 for UTF-16 but the single
    // byte 41 for a one-byte encoding.
    if (source->isUTF16() || code > 0xFF)
        bytes += static_cast<char>(code >> 8);
    bytes += static_cast<char>(code);
    std::uint64_t converted = 0;
    // The bytes are packed into one number: 0x82 and 0xA0 give 0x82A0. The cast keeps bytes above
    // 0x7F from being extended with their sign.
    for (const char byte : target->convert(*source, bytes))
        converted = converted << 8 | static_cast<std::uint8_t>(byte);
    return converted == '?' && code != '?' ? std::nullopt : std::optional(converted);
}

std::vector<xqCodeWidth> parseCharWidths(
    const XFADeviceFont& font, const xqFontEncoding& listedIn, const xqFontEncoding& own)
{
    std::vector<xqCodeWidth> widths;
    // A mark for each code that has its width, so that ranges which overlap add no work.
    std::string isListed(codeCount, '\0');
    std::size_t position = 0;
    while (const std::optional<xqString> entry = font.charWidths.nextToken(" "_xq, position)) {
        // For "65-90:6pt" the rest is "90:6pt"; without a dash it is the whole entry, so that
        // first and last code are the same.
        const std::size_t dash = entry->view().find('-');
        const std::string_view rest
            = entry->view().substr(dash == entry->view().npos ? 0 : dash + 1);
        const std::size_t colon = rest.find(':');
        if (colon == rest.npos)
            ThrowEngineMessage(
                xqMessage(XFAError::invalidCharWidths, font.description.getTypeface()));
        const double width = xqMeasurement(xqString(rest.substr(colon + 1)), MeasureUnit::point)
                                 .toUnits(MeasureUnit::point);
        const std::size_t last = parseCode(rest);
        // The search jumps to the next code without a mark. After "0-10:5pt", the entry "5-20:6pt"
        // starts at 11, and 5 to 10 keep 5pt. When no code is left, find returns npos, which is
        // above whatever last can be, so the loop ends.
        for (std::size_t code = isListed.find('\0', parseCode(*entry)); code <= last;
             code = isListed.find('\0', code)) {
            // Marked before the conversion, so a code that the font's encoding lacks isn't tried
            // again by a later range.
            isListed[code] = 1;
            if (const auto converted = ConvertCharCode(code, listedIn.converter, own.converter))
                widths.push_back({*converted, width});
        }
    }
    return widths;
}

}

FontEncodingId MapXDCEncodingToEncodingId(XFACharEncoding encoding)
{
    for (const auto& [known, id] : deviceEncodings)
        if (encoding == known)
            return id;
    return ID::unknown;
}

std::optional<std::vector<xqCodeWidth>> ReadDeviceFontWidths(const XFADeviceFont& font)
{
    const xqFontEncoding* own = FindFontEncodingById(MapXDCEncodingToEncodingId(font.textEncoding));
    if (!own)
        return std::nullopt;
    if (!font.charWidths.isEmpty()) {
        const FontEncodingId id = MapXDCEncodingToEncodingId(font.charWidthsEncoding);
        // Lists in UCS-2 are read as UTF-16, which writes the same characters with the same two
        // bytes.
        const xqFontEncoding* listedIn = FindFontEncodingById(id == ID::ucs2 ? ID::utf16 : id);
        // A list in an encoding that isn't known gives nothing at all; there is no falling back to
        // the fixed pitch.
        return listedIn ? std::optional(parseCharWidths(font, *listedIn, *own)) : std::nullopt;
    }
    const xqEncodingCodeSpace* codeSpace = FindEncodingCodeSpace(own->id);
    // A default width describes each character only when the pitch is fixed, and without a code
    // space there are no codes to give it to.
    if (!font.hasFixedPitch || !codeSpace)
        return std::nullopt;
    std::vector<xqCodeWidth> widths;
    const double width = font.defaultCharWidth.toUnits(MeasureUnit::point);
    for (const auto& range : codeSpace->ranges)
        for (std::uint64_t code = range.low; code <= range.high; ++code)
            widths.push_back({code, width});
    return widths;
}
