/*
 * Takes records of blank-separated words, numbers and counted text apart from front to back, and
 * makes the fonts and glyph lists for such text. Each step removes what it returns from rest_, so
 * the calls must follow the order of the record's fields.
 */
#include "forms/xfa/layout/box/render_cache.h"

#include "forms/engine/fonts/font_encodings.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr std::string_view blanks = " \t\r\n";

}

xqFontInstance CreateXFACachedFont(XFAFontService* fonts, const xqFontInfo& request,
    const xqMeasurement& size, const xqString& encoding)
{
    auto id = FontEncodingId::unknown;
    if (!encoding.isEmpty() && encoding != "none"_xq) {
        const auto rows = GetFontEncodingTable();
        // The name must match exactly; one that is not in the table gives an empty font.
        const auto row = std::ranges::find(rows, encoding, &xqFontEncoding::name);
        if (row == rows.end())
            return {};
        id = row->id;
    }
    return fonts ? fonts->createFontInstance(request, size, id) : xqFontInstance();
}

std::vector<std::uint32_t> XFACachedTextRun::getGlyphs() const
{
    constexpr std::size_t width = 4;
    std::vector<std::uint32_t> glyphs;
    // "00410042" gives 0x41 and 0x42, and a rest of fewer than four digits is dropped.
    for (std::string_view digits = isGlyphs ? text : std::string_view(); digits.size() >= width;
         digits.remove_prefix(width)) {
        std::uint32_t glyph = 0;
        std::from_chars(digits.data(), digits.data() + width, glyph, 16);
        glyphs.push_back(glyph);
    }
    return glyphs;
}

std::string_view XFARenderCacheReader::take(std::size_t count)
{
    // `substr` stops at the end, so the prefix removed is never longer than the rest.
    const std::string_view text = rest_.substr(0, count);
    rest_.remove_prefix(text.size());
    return text;
}

std::string_view XFARenderCacheReader::takeWord()
{
    take(std::min(rest_.find_first_not_of(blanks), rest_.size()));
    if (!rest_.starts_with('"'))
        return take(std::min(rest_.find_first_of(blanks), rest_.size()));
    // A quoted word may hold blanks, and its quotes are dropped.
    take(1);
    const std::string_view word = take(std::min(rest_.find('"'), rest_.size()));
    take(1);
    return word;
}

std::int64_t XFARenderCacheReader::takeNumber()
{
    // Lengths beyond any page would leave the range of later sums.
    constexpr std::int64_t longest = std::int64_t{1} << 40;
    const std::string_view word = takeWord();
    std::int64_t number = 0;
    // The number stays 0 without digits or on overflow; "12x" gives 12.
    std::from_chars(word.data(), word.data() + word.size(), number);
    return std::clamp(number, -longest, longest);
}

XFARGB XFARenderCacheReader::takeColour()
{
    // Read before the call, because the order in which arguments are evaluated is unspecified.
    const std::int64_t red = takeNumber(), green = takeNumber();
    return XFARGB::clamped(red, green, takeNumber());
}

XFACachedTextRun XFARenderCacheReader::takeTextRun()
{
    XFACachedTextRun run;
    const auto length = static_cast<std::size_t>(std::max<std::int64_t>(0, takeNumber()));
    // Skips the one separator. The length lets the text hold blanks and quotes: in "3 a b 0" the
    // text is "a b".
    take(1);
    run.text = take(length);
    run.isGlyphs = takeNumber() == 1;
    run.position.x = takeLength();
    run.position.y = takeLength();
    run.colour = takeColour();
    run.typeface = xqString(takeWord());
    run.isBold = takeWord() == "1";
    run.isItalic = takeWord() == "1";
    run.size = {MeasureUnit::point, takeNumber()};
    run.encoding = xqString(takeWord());
    return run;
}
