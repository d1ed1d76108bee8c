/*
 * Writes a character in the item's encoding, has the engine turn the bytes into a glyph, and
 * measures that glyph. encodeChar makes the bytes, findOwnGlyph maps them and keeps the result in
 * glyphPages_, and measureCharacter keeps the advance for each direction. presetWidths fills the
 * same tables from a list and then closes them, after which findOwnGlyph no longer asks the
 * engine. makeGlyphRun goes past these tables and maps a whole string at once, for getGlyphIDs and
 * makeTextObject.
 */
#include "forms/engine/fonts/font_item.h"

#include "forms/engine/fonts/font_errors.h"
#include "forms/engine/fonts/font_service.h"
#include "forms/engine/locale/char_converter.h"
#include "pellumo/api/dingbats.h"

#include <algorithm>

// From characters to the glyphs of an item, and their measures.

namespace {

// isInCMap searches this by halves, so the included list must stay in ascending order.
constexpr char32_t changedInJIS2004[] = {
#include "forms/engine/fonts/jis2004_characters.inc"
};

// The character set has them, but the encoding of PDF that bears its name has not.
constexpr std::u32string_view notInMacRomanEncoding
    = U"\u03A9\u03C0\u20AC\u2202\u2206\u220F\u2211\u221A\u221E\u222B\u2248\u2260\u2264\u2265\u25CA"
      U"\uF8FF";

// Numbers up to 0xFF are taken as codes of the pi font: 'l' (0x6C) becomes U+25CF. A code without
// a dingbat becomes a space, and higher characters pass unchanged, so U+25CF itself works too.
char32_t asDingbat(char32_t character)
{
    if (character > 0xFF)
        return character;
    const char32_t dingbat = dingbatCharacter(static_cast<std::uint8_t>(character));
    return dingbat ? dingbat : U' ';
}

struct Mapped {
    TpxGlyphID glyph;
    std::size_t consumed;
};

// Errors of the engine pass through to the caller, which must either catch them or run inside
// WithFontEngine.
Mapped mapBytes(TpxInstance instance, std::string_view bytes, std::uint32_t flags = 0)
{
    Mapped mapped{};
    mapped.glyph
        = Tpx().instance.GetGlyphID(instance, bytes.data(), bytes.size(), &mapped.consumed, flags);
    return mapped;
}

// Nothing unless all of the bytes make one glyph; an error of the engine is no glyph.
std::optional<TpxGlyphID> glyphOfBytes(
    TpxInstance instance, std::string_view bytes, std::uint32_t flags = 0)
{
    try {
        const auto [glyph, consumed] = mapBytes(instance, bytes, flags);
        // Bytes left over mean that the engine saw more than one glyph. If it takes only two of
        // the four bytes of "fi" in UTF-16, the answer is nothing.
        return consumed == bytes.size() ? std::optional(glyph) : std::nullopt;
    } catch (const NEF_T_NMT::CNEFError&) {
        return std::nullopt;
    }
}

// Chinese fonts have ASCII at half of the em, unless they are asked.
void applyProportionalWidths(TpxInstance instance, char32_t character, TpxGlyphID& glyph)
{
    // The glyph is replaced in place, and only for the characters 32 to 125.
    constexpr OpenTypeTag feature = "pwid"_tag;
    if (character >= 32 && character <= 125)
        Tpx().instance.ApplyFeatures(instance, &glyph, &feature, 1, "dflt"_tag);
}

}

// encodeChar asks this only while there is a cmapTranslator_. The encoding and its CMap are used
// without a check for null, so keep that condition before any new call.
bool xqFontItem::isInCMap(char32_t character) const
{
    if (getEncodingId() == FontEncodingId::jis2004
        && std::ranges::binary_search(changedInJIS2004, character))
        return false;
    // A pan-CJK font has the letters of all regions, and the host's CMaps take any code. But
    // readers find only those of the one collection: the others must be written as glyphs, through
    // UTF-16.
    if (character > 0x7F && encoding_->converter
        && encoding_->converter->fromUCS4({&character, 1}) == "?")
        return false;
    // Only the success of the translation counts; the bytes written to the buffer are dropped. A
    // character that AppendUTF16Char refuses is answered with false before the engine is asked.
    std::string units;
    char unused[32];
    std::size_t room = sizeof unused;
    return AppendUTF16Char(units, character, UTF16Order::bigEndian) && WithFontEngine([&] {
        return Tpx().translator.TranslateEncoding(cmapTranslator_, cmapEncoding_, units.data(),
            units.size(), unused, &room, tpxWithVariations);
    });
}

std::string xqFontItem::encodeChar(char32_t character) const
{
    constexpr CodePage macRoman = 10000;
    // This must come before the CMap and the converter are asked, since both know the dingbat by
    // its Unicode character and not by its code in the font.
    if (isPiFont())
        character = asDingbat(character);
    const xqCharConverter* converter = getConverter();
    if (!converter || (cmapTranslator_ && !isInCMap(character)))
        return {};
    // The empty answer lets getGlyphID turn to the UTF-16 fallback: in Mac Roman é is written as
    // 0x8E, but € gives nothing.
    if (converter->getCodePage() == macRoman
        && notInMacRomanEncoding.find(character) != notInMacRomanEncoding.npos)
        return {};
    return converter->fromUCS4({&character, 1});
}

// Control characters may keep the missing glyph, so a tab doesn't make a text unsupported. The
// advance is read from the horizontal instance whatever the direction of the text, and an error of
// the engine makes the glyph invalid.
bool xqFontItem::isValidGlyph(TpxGlyphID glyph, char32_t character) const
{
    if (glyph == notdefGlyph_ && character >= U' ')
        return false;
    try {
        return !checkGlyphWidths_ || Tpx().instance.GetWidth(horizontalPart_.instance, glyph) != 0;
    } catch (const NEF_T_NMT::CNEFError&) {
        return false;
    }
}

// glyphPages_ has no direction: the glyph found first, for either one, answers for both.
std::optional<TpxGlyphID> xqFontItem::findOwnGlyph(char32_t character, bool horizontal)
{
    // A kept glyph is checked again because a failed search is kept too, as the missing glyph.
    // Preset glyphs skip the check, as presetWidths has already sorted them out.
    if (const TpxGlyphID known = glyphPages_.get(character); known != glyphPages_.getUnset())
        return glyphsPreset_ || isValidGlyph(known, character) ? std::optional(known)
                                                               : std::nullopt;
    const TpxInstance instance = getPart(horizontal).instance;
    if (glyphsPreset_ || !instance)
        return std::nullopt;

    std::string bytes = encodeChar(character);
    // The engine would take a byte order mark for a character of its own, so FE FF 00 41 is cut to
    // 00 41. Bytes that aren't empty also prove that there is a converter to ask.
    if (!bytes.empty() && getConverter()->isUTF16()
        && DetectUTF16Order(bytes) != UTF16Order::unknown)
        bytes.erase(0, 2);
    std::optional<TpxGlyphID> glyph;
    // The converter writes "?" for what it can't express. Without this test ł in Mac Roman would
    // get the glyph of the question mark.
    if (bytes != "?" || character == U'?')
        glyph = glyphOfBytes(instance, bytes);
    if (glyph && usesProportionalWidths_) {
        try {
            applyProportionalWidths(instance, character, *glyph);
        } catch (const NEF_T_NMT::CNEFError&) { // the glyph stays as it is
        }
    }
    // A miss is stored as the missing glyph so that the engine isn't asked again; isValidGlyph
    // then refuses it for characters from U+0020 on.
    glyphPages_.set(character, glyph.value_or(notdefGlyph_));
    return glyph && isValidGlyph(*glyph, character) ? glyph : std::nullopt;
}

std::optional<TpxGlyphID> xqFontItem::getGlyphID(
    char32_t character, bool horizontal, bool useFallback)
{
    if (const std::optional<TpxGlyphID> glyph = findOwnGlyph(character, horizontal))
        return glyph;
    // An item that is already in UTF-16 can be its own fallback, hence the comparison with this.
    // The fallback is asked for its own glyph alone, so the search ends after one step, and its
    // glyph numbers hold here because the font is the same.
    xqFontItem* fallback = useFallback ? getFallbackItem() : nullptr;
    return fallback && fallback != this ? fallback->findOwnGlyph(character, horizontal)
                                        : std::nullopt;
}

std::optional<TpxGlyphID> xqFontItem::getGlyphIDChecked(
    char32_t character, bool horizontal, const xqString& typeface, bool useFallback)
{
    if (service_ && service_->hasFlag(xqFontService::hasRangedMaps)) {
        // The search uses the typeface that the caller asked for, with this item's style. Only a
        // record with code ranges that leads to another typeface refuses the glyph; a record
        // without ranges changes nothing here.
        const xqFontMapRecord* map = service_->findMapRecord(
            xqFontInfo(typeface, isBold(), isItalic(), getGenericFamily()), character);
        if (map && !map->codeRanges.empty() && map->to.typefaceKey != getTypefaceKey())
            return std::nullopt;
    }
    return getGlyphID(character, horizontal, useFallback);
}

std::optional<TpxGlyphID> xqFontItem::getGlyphIDForPair(
    std::u32string_view characters, bool horizontal)
{
    const TpxInstance instance = getPart(horizontal).instance;
    if (characters.size() != 2 || !instance)
        return std::nullopt;
    // Only an instance in UTF-16 can take both characters in one call, so other items pass the
    // pair on to their fallback.
    if (Tpx().encoding.GetWhichPreDefined(Tpx().instance.GetEncoding(instance))
        != TpxPredefinedEncoding::utf16) {
        xqFontItem* fallback = getFallbackItem();
        return fallback && fallback != this ? fallback->getGlyphIDForPair(characters, horizontal)
                                            : std::nullopt;
    }
    std::string bytes;
    for (const char32_t character : characters)
        if (!AppendUTF16Char(bytes, character, UTF16Order::bigEndian))
            return std::nullopt;
    // 葛 with U+E0100 becomes the six bytes 84 5B DB 40 DD 00, and all six must go into one glyph.
    // The result isn't kept, as glyphPages_ is ordered by single characters.
    const std::optional<TpxGlyphID> glyph = glyphOfBytes(instance, bytes, tpxWithVariations);
    return glyph && isValidGlyph(*glyph, characters[0]) ? glyph : std::nullopt;
}

// The fallback isn't asked, and an empty text counts as supported. The search leaves its glyphs in
// the table for later calls.
bool xqFontItem::supportsText(const xqString& text)
{
    for (std::size_t position = 0; position < text.length();)
        if (!findOwnGlyph(text.nextCodePoint(position), true))
            return false;
    return true;
}

std::optional<char32_t> xqFontItem::getBracketChar(TpxGlyphID glyph)
{
    if (!checkGlyphWidths_ || !horizontalPart_.instance)
        return std::nullopt;
    // The table is built at the first question. Where two brackets share a glyph, the one that
    // comes first in the list stays.
    if (bracketGlyphs_.empty())
        for (const char32_t bracket : std::u32string_view(U"()<>[]{}«»‹›")) {
            const Mapped mapped = WithFontEngine(
                [&] { return mapBytes(horizontalPart_.instance, encodeChar(bracket)); });
            if (mapped.consumed > 0)
                bracketGlyphs_.emplace(mapped.glyph, bracket);
        }
    const auto found = bracketGlyphs_.find(glyph);
    return found == bracketGlyphs_.end() ? std::nullopt : std::optional(found->second);
}

std::optional<double> xqFontItem::measureCharacter(char32_t character, bool horizontal)
{
    const std::optional<TpxGlyphID> glyph = findOwnGlyph(character, horizontal);
    if (!glyph)
        return std::nullopt;
    // The instance has an em of 1000, so its widths are thousandths of the em as they come. They
    // are kept for this direction alone.
    DirectionPart& part = getPart(horizontal);
    const float width
        = WithFontEngine([&] { return Tpx().instance.GetWidth(part.instance, *glyph); });
    part.widths.set(character, width);
    return width;
}

std::optional<TpxBox> xqFontItem::getGlyphBox(TpxGlyphID glyph, bool horizontal)
{
    DirectionPart& part = getPart(horizontal);
    if (const auto known = part.boxes.find(glyph); known != part.boxes.end())
        return known->second;
    if (!part.instance)
        return std::nullopt;
    // Dividing by the em of 1000 turns an edge at 500 into 0.5 em. An error gives nothing and
    // isn't kept, whereas measureCharacter lets it out as a message.
    try {
        const TpxBox box = Tpx().instance.GetBBox(part.instance, glyph);
        return part.boxes[glyph] = {box.x0 / 1000, box.y0 / 1000, box.x1 / 1000, box.y1 / 1000};
    } catch (const NEF_T_NMT::CNEFError&) {
        return std::nullopt;
    }
}

void xqFontItem::presetWidths(std::span<const xqCodeWidth> widths)
{
    const xqCharConverter* converter = getConverter();
    if (!converter || !horizontalPart_.instance)
        return;
    for (const auto& [listed, width] : widths) {
        const bool isDingbat = isPiFont() && listed <= 0xFF;
        // For a pi font the listed code is translated for the engine only. The tables are filled
        // under the code itself, because findOwnGlyph looks there before encodeChar translates
        // anything: 'l' is mapped as 25 CF but kept as 'l'.
        const std::uint64_t code = isDingbat ? asDingbat(static_cast<char32_t>(listed)) : listed;
        std::string bytes;
        // Codes up to 0xFF take one byte unless the encoding is UTF-16; the others take two, the
        // high byte first.
        if (converter->isUTF16() || code > 0xFF)
            bytes += static_cast<char>(code >> 8);
        bytes += static_cast<char>(code);
        const char32_t decoded = converter->toUCS4(bytes)[0];
        // The converter answers "?" for a code that means nothing.
        if ((bytes == "?") != (decoded == U'?') && bytes.size() == 1)
            continue;
        const char32_t key = isDingbat ? static_cast<char32_t>(listed) : decoded;
        const std::optional<TpxGlyphID> glyph = glyphOfBytes(horizontalPart_.instance, bytes);
        if (!glyph || (*glyph == notdefGlyph_ && key >= U' '))
            continue;
        glyphPages_.set(key, *glyph);
        horizontalPart_.widths.set(key, static_cast<float>(width));
    }
    // Characters that were asked for earlier stay in the table, and further calls can still add to
    // it. An item that left at the top, without converter or instance, isn't closed.
    glyphsPreset_ = true;
}

// Errors of the engine pass through, so both callers wrap this in WithFontEngine.
std::vector<TpxRunGlyph> xqFontItem::makeGlyphRun(TpxInstance instance, const xqString& text) const
{
    const std::string bytes = text.toEncodedArray(getConverter());
    std::vector<TpxRunGlyph> run(
        Tpx().instance.GetNumGlyphIDs(instance, bytes.data(), bytes.size()));
    Tpx().instance.GetGlyphIDs(instance, bytes.data(), bytes.size(), run.data());
    // The position moves on by one character for each glyph, so this relies on the run having one
    // glyph for each character of the text.
    std::size_t position = 0;
    for (TpxRunGlyph& entry : run)
        if (usesProportionalWidths_)
            applyProportionalWidths(instance, text.nextCodePoint(position), entry.glyph);
    return run;
}

std::optional<std::vector<TpxGlyphID>> xqFontItem::getGlyphIDs(const xqString& text) const
{
    if (!horizontalPart_.instance)
        return std::nullopt;
    std::vector<TpxGlyphID> glyphs;
    for (const TpxRunGlyph& entry :
        WithFontEngine([&] { return makeGlyphRun(horizontalPart_.instance, text); }))
        glyphs.push_back(entry.glyph);
    return glyphs;
}

TpxRef<TpxText> xqFontItem::makeTextObject(const xqString& text, TextObjectMode mode,
    std::span<const TpxGlyphID> glyphs, double size, double horizontalScale,
    double verticalScale) const
{
    if (!horizontalPart_.instance)
        return {};
    return WithFontEngine([&] {
        TpxMatrix matrix{static_cast<float>(size * horizontalScale), 0, 0,
            static_cast<float>(size * verticalScale), 0, 0};
        const TpxEncoding encoding = Tpx().instance.GetEncoding(horizontalPart_.instance);
        // The instance has the final size and scales, so the advances below need no further
        // scaling. It is horizontal in every mode.
        const TpxRef instance = AdoptTpx(
            Tpx().instance.NewFontInstance(font_, &matrix, TpxDirection::horizontal, encoding));

        std::vector<TpxRunGlyph> run;
        if (text.isEmpty())
            for (const TpxGlyphID glyph : glyphs)
                run.push_back({glyph});
        else
            run = makeGlyphRun(instance, text);
        // Positions are sums of the advances before each glyph. All modes but the horizontal one
        // lay them along y, still with horizontal advances.
        float pen = 0;
        for (TpxRunGlyph& entry : run) {
            (mode == TextObjectMode::horizontal ? entry.x : entry.y) = pen;
            pen += Tpx().instance.GetWidth(instance, entry.glyph);
        }

        // This turns the matrix a quarter: 10 0 0 10 becomes 0 10 -10 0. It has to follow the
        // making of the instance, which measures with the unturned matrix.
        if (mode == TextObjectMode::rotated)
            matrix = {matrix.c, matrix.d, -matrix.a, -matrix.b, matrix.tx, matrix.ty};
        const TpxTextContents contents{
            font_, matrix, run.data(), run.size(), encoding, mode == TextObjectMode::vertical};
        return AdoptTpx(Tpx().newText.NewText(&contents));
    });
}
