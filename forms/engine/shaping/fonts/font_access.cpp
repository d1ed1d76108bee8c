/*
 * Answers simple questions about fonts by way of the abstract operations: the single glyph of a
 * text, the kerning of a pair, a family by its name.
 */
#include "forms/engine/shaping/fonts/font_access.h"

namespace shaping {

std::optional<GlyphID> IWRFontAccess::findGlyph(FontID font, std::u32string_view text, CMap cmap)
{
    // Two slots leave room for a text that maps to more than one glyph, which the count then
    // refuses.
    GlyphID glyphs[2] = {};
    int count = 0;
    if (mapChars32(font, text, cmap, glyphs, count) != Result::success || count != 1
        || glyphs[0] == getFontMissingGlyph(font))
        return std::nullopt;
    return glyphs[0];
}

bool IWRFontAccess::hasGlyphForChar(FontID font, char32_t character)
{
    return findGlyph(font, {&character, 1}, getUnicodeCMap(font)).has_value();
}

std::optional<float> IWRFontAccess::getPairKerning(FontInstance font, GlyphID left, GlyphID right)
{
    if (!font)
        return std::nullopt;
    scratch_.resize(0);
    scratch_.append().glyph = left;
    scratch_.append().glyph = right;
    int count = 2;
    const Tag tags[] = {"kern"_tag};
    // Only positioning is asked for, not substitution, so index 1 is read as the right glyph
    // afterwards.
    applyLayout(font, scratch_, 0, count, {.flags = LayoutRequest::positioning, .tags = tags});
    const FenlixStrike& second = scratch_.at(1);
    // A purely vertical shift counts as kerning too, and gives 0 instead of nothing.
    return second.xOffset != 0 || second.yOffset != 0 ? std::optional(second.xOffset)
                                                      : std::nullopt;
}

// Compares only the first font of each item. The item returned is the caller's to release; those
// passed over are released here.
FontListItem IWRFontAccess::findFontByName(FontList list, std::string_view family)
{
    for (int index = 0, count = getItemCount(list); index < count; ++index) {
        const FontListItem item = getItem(list, index);
        const FontID font = item && countItemFonts(item) ? getFontForItem(item, 0) : nullptr;
        if (font && getFontName(font) == family)
            return item;
        releaseItem(item);
    }
    return nullptr;
}

bool isSymbolFontName(std::string_view family)
{
    return family == "Symbol" || family == "Zapf Dingbats" || family == "ZapfDingbats"
        || family == "ITC Zapf Dingbats" || family.starts_with("Webdings")
        || family.starts_with("Wingdings");
}

}
