/*
 * Finds installed fonts through the font engine and works with characters that carry a variation
 * selector, as UTF-16 strings. FindVariationFont turns a name into a font, and the other functions
 * ask that font for its variation cmap, its selectors for a character or one glyph. Engine calls
 * run inside despiteFontErrors, so a damaged font gives the same empty result as a missing one.
 * GetVariationSequences joins lookup and listing for callers that hold host strings.
 */
#include "forms/fields/appearance/fonts/variations/variation_fonts.h"

#include "forms/fields/appearance/fonts/variations/glyph_variations.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/framework_error.h"

#include <unicode/uchar.h>

namespace {

// Takes the last character away; 0 when there is none.
char32_t popCharacter(std::u16string_view& text)
{
    // A result of 0 is no variation selector, so fromKey can pop from an empty key and go on.
    if (text.empty())
        return 0;
    // A selector such as U+E0100 takes two units, so a pair has to go as one. A surrogate without
    // its partner is taken as a single unit.
    const bool isPair
        = text.size() > 1 && isLowSurrogate(text.back()) && isHighSurrogate(text[text.size() - 2]);
    const char32_t last = isPair ? joinSurrogates(text[text.size() - 2], text.back()) : text.back();
    text.remove_suffix(isPair ? 2 : 1);
    return last;
}

// A font whose file is damaged counts as one that isn't there.
template <class Calls> auto despiteFontErrors(Calls calls) -> decltype(calls())
{
    // The empty result is the value-initialized return type of the lambda: a null reference,
    // false, an empty vector or nullopt. Exceptions of other types pass through.
    try {
        return calls();
    } catch (const NEF_T_NMT::CNEFError&) {
        return {};
    }
}

}

// Both the font's name and the sequence may hold a plus sign.
CVariation CVariation::fromKey(std::u16string_view key)
{
    std::u16string_view front = key;
    // The sequence is stepped over from the end before the plus is looked for, since its base may
    // itself be a plus. With "A++" the last character goes, the search in "A+" finds index 1, and
    // the result is font "A" with sequence "+".
    if (u_hasBinaryProperty(static_cast<UChar32>(popCharacter(front)), UCHAR_VARIATION_SELECTOR))
        popCharacter(front);
    const std::size_t plus = front.rfind(u'+');
    // Without a separator the whole key becomes the sequence and the font name stays empty.
    if (plus == front.npos)
        return {{}, std::u16string{key}};
    return {std::u16string{key.substr(0, plus)}, std::u16string{key.substr(plus + 1)}};
}

// An empty sequence counts as plain too, and what follows the first character isn't checked to be
// a selector.
bool CVariation::isPlain() const
{
    std::u16string_view rest = sequence;
    popCharacter(rest);
    return rest.empty();
}

std::u16string MakeVariationSequence(char32_t base, char32_t selector)
{
    std::u16string units;
    for (const char32_t character : {base, selector}) {
        // Characters beyond U+FFFF become two units, so U+845B with U+E0100 gives three: 845B DB40
        // DD00. A selector of 0 adds nothing, which leaves the base alone.
        if (char16_t high, low; EncodeSurrogates(character, high, low))
            units.append({high, low});
        else if (character)
            units += static_cast<char16_t>(character);
    }
    return units;
}

TpxRef<TpxFont> FindVariationFont(std::u16string_view name)
{
    if (name.empty() || !HasFontEngine())
        return {};
    CAS::Text text;
    text.setFromUnicode(name);
    return despiteFontErrors([&] {
        using enum TpxTechnology;
        const TpxFontSetInterface& fonts = Tpx().fontSet;
        const TpxFontSet installed = fonts.GetDefaultFontSet();
        // The order decides which font wins when several technologies know the name. The family is
        // tried last, so a PostScript name takes precedence over an equal family name.
        for (const TpxTechnology technology : {cid, trueType, type1})
            if (const TpxFont font = fonts.FindFont(installed, text.utf8().c_str(), technology))
                return AdoptTpx(font);
        return AdoptTpx(fonts.FindFamilyFont(installed, text.utf8().c_str(), 0, false));
    });
}

bool FontHasVariationSequences(TpxFont font)
{
    constexpr std::uint16_t unicodePlatform = 0, variationSequences = 5;
    // A null font is answered before the engine is touched, which matters because
    // FindVariationFont also returns null when there is no engine.
    return font && despiteFontErrors([&] {
        for (std::size_t i = 0; i < Tpx().fontDict.GetNumAvailablecmaps(font); ++i)
            if (const TpxcmapInfo table = Tpx().fontDict.GetNthAvailablecmap(font, i);
                table.platform == unicodePlatform && table.encoding == variationSequences)
                return true;
        return false;
    });
}

std::vector<std::u16string> ListVariationSequences(TpxFont font, char32_t base)
{
    return despiteFontErrors([&] {
        std::u32string selectors;
        // The callback captures nothing and gets the string through the untyped pointer, whose
        // type must match the cast inside.
        if (font)
            Tpx().fontDict.EnumerateVariationSelectors(
                font, base,
                [](char32_t selector, void* all) {
                    *static_cast<std::u32string*>(all) += selector;
                },
                &selectors);
        std::vector<std::u16string> sequences;
        for (const char32_t selector : selectors)
            sequences.push_back(MakeVariationSequence(base, selector));
        return sequences;
    });
}

std::optional<CVariationGlyph> GetVariationGlyph(const CVariation& variation, float size)
{
    const TpxRef<TpxFont> font = FindVariationFont(variation.fontName);
    if (!font)
        return std::nullopt;
    return despiteFontErrors([&] {
        const TpxMatrix matrix{.a = size, .d = size};
        const auto utf16
            = AdoptTpx(Tpx().encoding.NewFromPreDefEncoding(TpxPredefinedEncoding::utf16));
        const auto sized = AdoptTpx(
            Tpx().instance.NewFontInstance(font, &matrix, TpxDirection::horizontal, utf16));
        // The bytes must be big-endian UTF-16 to suit the encoding that the instance was made
        // with.
        const std::string bytes = toBigEndian(variation.sequence);
        std::size_t consumed = 0;
        const TpxRunGlyph glyph{Tpx().instance.GetGlyphID(
            sized, bytes.data(), bytes.size(), &consumed, tpxWithVariations)};
        const TpxTextContents contents{font, matrix, &glyph, 1, utf16};
        // The advance is rounded up to whole points, so a layout that relies on it doesn't come
        // out too narrow.
        return std::optional{CVariationGlyph{AdoptTpx(Tpx().newText.NewText(&contents)),
            CeilToInt(Tpx().instance.GetWidth(sized, glyph.glyph)),
            Tpx().instance.GetBBox(sized, glyph.glyph)}};
    });
}

bool GetVariationSequences(char32_t base, const CAS::Text& font, std::vector<FormString>& sequences)
{
    // Cleared first, so a caller's old entries don't survive a failed lookup.
    sequences.clear();
    const TpxRef<TpxFont> found = FindVariationFont(font.units());
    // The byte order mark in front marks the bytes as UTF-16. A true result with an empty list
    // means that the font was found but gave no selectors for this character.
    for (const std::u16string& sequence : ListVariationSequences(found, base))
        sequences.emplace_back("\xFE\xFF" + toBigEndian(sequence), FormString::utf16);
    return found;
}
