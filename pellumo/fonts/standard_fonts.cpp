/*
 * Looks up the fourteen standard fonts by name and tells how wide their glyphs are, all from
 * tables compiled into the program. A lookup yields a pointer into the constant array, and
 * glyphWidth takes that record and picks a table of widths by its encoding and by parts of its
 * name. The width tables are filled from two lists of glyphs on the first request for a width and
 * only read after that.
 */
#include "pellumo/fonts/standard_fonts.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace pellumo::fonts {
namespace {

using enum BaseEncoding;

constexpr StandardFont standardFonts[] = {
    {"Courier", -23, -250, 715, 805, 562, -157, standard, "NimbusMonoPS-Regular"},
    {"Courier-Bold", -113, -250, 749, 801, 562, -157, standard, "NimbusMonoPS-Bold"},
    {"Courier-Oblique", -27, -250, 849, 805, 562, -157, standard, "NimbusMonoPS-Italic"},
    {"Courier-BoldOblique", -57, -250, 869, 801, 562, -157, standard, "NimbusMonoPS-BoldItalic"},
    {"Helvetica", -166, -225, 1000, 931, 718, -207, standard, "NimbusSans-Regular"},
    {"Helvetica-Bold", -170, -228, 1003, 962, 718, -207, standard, "NimbusSans-Bold"},
    {"Helvetica-Oblique", -170, -225, 1116, 931, 718, -207, standard, "NimbusSans-Italic"},
    {"Helvetica-BoldOblique", -174, -228, 1114, 962, 718, -207, standard, "NimbusSans-BoldItalic"},
    {"Times-Roman", -168, -218, 1000, 898, 662, -217, standard, "NimbusRoman-Regular"},
    {"Times-Bold", -168, -218, 1000, 935, 676, -217, standard, "NimbusRoman-Bold"},
    {"Times-Italic", -169, -217, 1010, 883, 653, -217, standard, "NimbusRoman-Italic"},
    {"Times-BoldItalic", -200, -218, 996, 921, 669, -217, standard, "NimbusRoman-BoldItalic"},
    {"Symbol", -180, -293, 1090, 1010, 0, 0, symbol, "StandardSymbolsPS"},
    {"ZapfDingbats", -1, -143, 981, 820, 0, 0, zapfDingbats, "D050000L"},
};

using Widths = std::unordered_map<std::string_view, std::int16_t>;

// The columns of latin_glyphs.inc, then the two symbol fonts.
struct WidthTables {
    std::array<Widths, 6> latin;
    Widths symbol, zapfDingbats;

    WidthTables()
    {
        const auto add = [&](std::string_view glyph, const std::array<std::int16_t, 6>& widths) {
            for (std::size_t column = 0; column < widths.size(); ++column)
                latin[column].emplace(glyph, widths[column]);
        };
// Each line of the list becomes one call of add: the character and the codes are dropped, and the
// six numbers after them fill the six columns.
#define LATIN(name, character, standardCode, macCode, winCode, pdfCode, ...)                       \
    add(#name, {__VA_ARGS__});
#include "pellumo/fonts/latin_glyphs.inc"
#undef LATIN
#define SYMBOL(code, name, width) symbol.emplace(#name, width);
#define DINGBAT(code, name, width) zapfDingbats.emplace(#name, width);
#include "pellumo/fonts/symbol_glyphs.inc"
#undef SYMBOL
#undef DINGBAT
    }
};

// Tells the two symbol fonts by their encoding and the rest by name. Columns 0 and 1 are
// Helvetica, whose oblique forms share the widths of the upright ones; Times-BoldItalic gets 2 + 1
// + 2 = 5. Courier falls through to the Times columns.
const Widths& widthsOf(const StandardFont& font)
{
    static const WidthTables tables;
    if (font.builtInEncoding == symbol)
        return tables.symbol;
    if (font.builtInEncoding == zapfDingbats)
        return tables.zapfDingbats;
    const bool bold = font.name.find("Bold") != font.name.npos;
    if (font.name.starts_with("Helvetica"))
        return tables.latin[bold ? 1 : 0];
    const bool italic = font.name.find("Italic") != font.name.npos;
    return tables.latin[2 + (bold ? 1 : 0) + (italic ? 2 : 0)];
}

}

std::span<const StandardFont> allStandardFonts()
{
    return standardFonts;
}

const StandardFont* findStandardFont(std::string_view name)
{
    // The match is exact and minds case. The pointer leads into the constant array, so it stays
    // good and nobody frees it.
    const auto found = std::ranges::find(standardFonts, name, &StandardFont::name);
    return found == std::end(standardFonts) ? nullptr : found;
}

std::optional<std::int16_t> glyphWidth(const StandardFont& font, std::string_view glyph)
{
    const Widths& widths = widthsOf(font);
    const auto found = widths.find(glyph);
    if (found == widths.end())
        return std::nullopt;
    // For Courier the table only tells whether the glyph exists, since all its glyphs are 600
    // wide.
    return font.name.starts_with("Courier") ? std::int16_t{600} : found->second;
}

}
