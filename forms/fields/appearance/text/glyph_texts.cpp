/*
 * Works out which characters to name for glyphs on a page and writes them as an ActualText string.
 * For a cluster of text, a list of possible spellings is built, and each glyph is compared with
 * the glyph that the font gives for each of them. A glyph that none of them explains becomes a
 * bullet, or nothing where the cluster holds invisible characters. Lam with alef has a small table
 * of its own, and text that begins from right to left is turned round before it is written.
 */
#include "forms/fields/appearance/text/glyph_texts.h"

#include "forms/engine/shaping/unicode/char_properties.h"
#include "forms/engine/text/unicode/char_properties.h"
#include "forms/engine/text/unicode/composition.h"
#include "forms/util/strings/engine_strings.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace {

// The characters whose glyphs shaping may take for a letter and its marks.
std::u32string spellingsOf(std::u32string_view text)
{
    constexpr std::size_t longest = 32; // of what shows anything but a blot
    std::u32string cluster{text.substr(0, longest)};
    if (cluster.empty())
        return {};
    // ReadGlyphs takes the first match, so the characters as they stand in the text go before the
    // mirrored one and the composed ones.
    std::u32string spellings = cluster;
    if (const char32_t mirrored = shaping::GetMirrorChar(cluster.front()))
        spellings += mirrored;
    xqTextComposition composition = InitComposition(cluster);
    DecomposeAndReorder(composition);
    // Each hit shortens the composition by one, so that the next round looks for a composite of
    // fewer characters.
    for (; ComposeLongestPrefix(composition); --composition.length)
        spellings += composition.composite;
    return spellings + cluster;
}

}

bool IsInvisibleCharacter(char32_t character)
{
    return u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool RunsRightToLeft(std::u32string_view text)
{
    // The first character alone decides, so a digit in front of Hebrew letters gives false. An
    // empty text counts as a space, which has no direction.
    const xqBidiClass kind = BidiClassOf(GetCharProperties(text.empty() ? U' ' : text.front()));
    return kind == xqBidiClass::R || kind == xqBidiClass::AL;
}

std::u32string ReadGlyphs(
    const xqFontInstance& font, std::span<const std::uint32_t> glyphs, std::u32string_view cluster)
{
    const std::u32string spellings = spellingsOf(cluster);
    std::u32string text;
    for (const std::uint32_t glyph : glyphs) {
        const auto found = std::ranges::find_if(
            spellings, [&](char32_t character) { return font.getGlyphID(character) == glyph; });
        // With an empty cluster there are no spellings, and every glyph becomes a bullet.
        if (found != spellings.end())
            text += *found;
        else if (std::ranges::none_of(cluster, IsInvisibleCharacter))
            text += missingCharacter;
    }
    return text;
}

std::u32string FindLigature(std::u32string_view letters)
{
    constexpr std::pair<std::u32string_view, char32_t> ligatures[] = {{U"\u0644\u0622", 0xFEF5},
        {U"\u0644\u0623", 0xFEF7}, {U"\u0644\u0625", 0xFEF9}, {U"\u0644\u0627", 0xFEFB}};
    // Only the exact pair matches: U+0644 U+0627 gives U+FEFB, while a third letter behind it
    // gives an empty string.
    for (const auto& [lamAlef, ligature] : ligatures)
        if (letters == lamAlef)
            return {ligature};
    return {};
}

std::string WriteActualText(std::u32string_view text)
{
    // Readers take it to run from left to right like the glyphs around it, and turn whole words
    // round.
    std::u32string shown{text};
    // Turned round as whole code points; after the change to UTF-16 the halves of surrogate pairs
    // would change places.
    if (RunsRightToLeft(text))
        std::ranges::reverse(shown);
    FormString units = NewFormStringFromXQString(xqString(shown));
    units.convertTo(FormString::utf16);
    return std::string{units.bytes()};
}
