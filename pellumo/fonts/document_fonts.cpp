/*
 * Answers questions about the fonts of a document from their dictionaries: type, name, metrics,
 * widths, encoding, collection and script. The lookups go through getFontCosObj, which turns a
 * null handle into the null object. Where the descriptor lacks a measure, one of a similar
 * standard font stands in. Only newFontMeasurer makes an object, which its user gives back through
 * its release function; getBuiltInFontMetrics needs no document at all and reads the standard
 * fonts by name.
 */
#include "pellumo/api/limits.h"
#include "pellumo/core/errors.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/standard_fonts.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <string>

// Fonts of documents. A font's handle is that of its dictionary.

namespace pellumo::model {

using namespace fonts;

namespace {

CosObj dictionaryOf(PDFont font)
{
    return reinterpret_cast<CosObj>(font);
}

FixedRect boxOf(const StandardFont& font)
{
    return {font.left, font.top, font.right, font.bottom};
}

FixedRect scaled(const FixedRect& box)
{
    return {fixedFromInt(box.left), fixedFromInt(box.top), fixedFromInt(box.right),
        fixedFromInt(box.bottom)};
}

struct DictionaryMeasurer : FontMeasurer {
    explicit DictionaryMeasurer(CosObj font)
        : widths{font}
    {
        // The caller sees only the two function pointers of the base, so each casts back to the
        // full type; deleting through that type also destroys the reader.
        release = [](FontMeasurer* self) { delete static_cast<DictionaryMeasurer*>(self); };
        // Measures a single string, whose address and length are both passed by pointer. The
        // length counts, so a zero byte doesn't end the string.
        measure = [](FontMeasurer* self, const char* const* bytes, const std::int32_t* count) {
            return static_cast<DictionaryMeasurer*>(self)->widths.widthOf(
                {*bytes, static_cast<std::size_t>(*count)});
        };
    }

    WidthReader widths;
};

}

PDFont fontFromCosObj(CosObj object)
{
    return isFontDictionary(object) ? reinterpret_cast<PDFont>(object) : nullptr;
}

CosObj getFontCosObj(PDFont font)
{
    return font ? dictionaryOf(font) : cos::getNullObject();
}

Atom getFontType(PDFont font)
{
    return nameOf(entryOf(getFontCosObj(font), "Subtype"_atom));
}

Atom getFontName(PDFont font)
{
    return nameOf(entryOf(getFontCosObj(font), "BaseFont"_atom));
}

HostFontMetrics getFontMetrics(PDFont font)
{
    const CosObj dictionary = getFontCosObj(font);
    const CosObj descriptor = fontDescriptor(dictionary);
    const StandardFont& standard = standardFontLike(baseFontName(dictionary));
    HostFontMetrics metrics;
    metrics.flags = static_cast<std::uint32_t>(integerOr(entryOf(descriptor, "Flags"_atom), 0));
    metrics.boundingBox
        = limited(rectOr(entryOf(descriptor, "FontBBox"_atom), {}), maxGlyphMeasure);
    // A missing box is read as all zeros and so has no height; it is replaced by the box of the
    // standard font, whose whole units are scaled to Fixed to match.
    if (metrics.boundingBox.top == metrics.boundingBox.bottom)
        metrics.boundingBox = scaled(boxOf(standard));
    // These values are whole numbers, while maxGlyphMeasure is a Fixed, hence the division. The
    // limit has to come before the cast, which would otherwise cut off high bits of a large
    // number.
    const auto number = [&](Atom key, std::int16_t fallback) {
        return static_cast<std::int16_t>(
            limited(integerOr(entryOf(descriptor, key), fallback), maxGlyphMeasure / fixedOne));
    };
    metrics.capHeight = static_cast<std::uint16_t>(number("CapHeight"_atom, standard.capHeight));
    // The field is unsigned, so a negative descent is stored by its 16 bits: -212 becomes 65324,
    // and a reader has to cast it back.
    metrics.descent = static_cast<std::uint16_t>(number("Descent"_atom, standard.descent));
    return metrics;
}

void getFontWidths(PDFont font, std::int16_t* widths)
{
    const WidthReader reader{getFontCosObj(font)};
    // Rounds to the nearest whole unit: 500.5 becomes 501. The sum is done in 64 bits, so adding
    // the half can't overflow, and too large a width ends at INT16_MAX. The caller's array needs
    // room for 256 entries.
    for (int code = 0; code < 256; ++code)
        widths[code] = static_cast<std::int16_t>(std::min<std::int64_t>(
            (std::int64_t{reader.widthOfCode(static_cast<std::uint8_t>(code))} + fixedOne / 2)
                >> 16,
            INT16_MAX));
}

bool isFontUsable(PDFont font)
{
    return isFontProgramEmbedded(getFontCosObj(font));
}

std::int32_t getFontEncodingIndex(PDFont font)
{
    const Atom name = nameOf(entryOf(getFontCosObj(font), "Encoding"_atom));
    return name == "WinAnsiEncoding"_atom ? 2 : name == "MacRomanEncoding"_atom ? 0 : -1;
}

const char* getFontEncodingName(PDFont font)
{
    // A composite font may have its CMap as a stream, which tells its name in CMapName; otherwise
    // the entry is the name itself.
    const CosObj encoding = entryOf(getFontCosObj(font), "Encoding"_atom);
    return atomName(
        nameOf(isKind(encoding, CosKind::stream) ? entryOf(encoding, "CMapName"_atom) : encoding));
}

Atom getFontCIDCollection(PDFont font)
{
    const CosObj info = entryOf(descendantFont(getFontCosObj(font)), "CIDSystemInfo"_atom);
    const std::string_view registry = bytesOf(entryOf(info, "Registry"_atom));
    const std::string_view ordering = bytesOf(entryOf(info, "Ordering"_atom));
    if (registry.empty() || ordering.empty())
        return Atom::none;
    return internAtom(std::string{registry}.append("-").append(ordering));
}

std::int32_t getFontScript(PDFont font)
{
    constexpr std::int32_t none = -1, roman = 0, unicode = 32;
    const CosObj dictionary = getFontCosObj(font);
    if (getFontType(font) != "Type0"_atom) {
        constexpr std::int32_t symbolic = 4;
        const bool hasEncoding = !isNull(entryOf(dictionary, "Encoding"_atom));
        const StandardFont* standard = findStandardFont(baseFontName(dictionary));
        // For a standard font the built-in encoding decides and the flags are not looked at. A
        // symbolic font has no script unless the dictionary gives it an encoding, in which case it
        // counts as roman.
        const bool isSymbolic = standard
            ? standard->builtInEncoding != BaseEncoding::standard
            : (integerOr(entryOf(fontDescriptor(dictionary), "Flags"_atom), 0) & symbolic) != 0;
        return isSymbolic && !hasEncoding ? none : roman;
    }
    const char* name = getFontEncodingName(font);
    // A string_view must not be made from a null pointer.
    const std::string_view cmap = name ? name : "";
    if (cmap.starts_with("Identity") || cmap.find("UCS2") != cmap.npos
        || cmap.find("UTF16") != cmap.npos)
        return unicode;
    // Reached only when the name of the CMap doesn't show Unicode codes; then the character
    // collection tells the script.
    const std::string_view ordering = cjkOrdering(dictionary);
    return ordering.empty() ? none : scriptOfOrdering(ordering);
}

FontMeasurer* newFontMeasurer(PDFont font)
{
    return new DictionaryMeasurer{getFontCosObj(font)};
}

// Every font can be used as soon as it is in its document.
void prepareFont(PDFont) { }

bool getBuiltInFontMetrics(const char* fontName, HostFontMetrics* metrics, std::int16_t* widths)
{
    const StandardFont* font = findStandardFont(fontName);
    // For an unknown name both outputs are left as they were.
    if (!font)
        return false;
    *metrics = {};
    // Left in whole units here, whereas getFontMetrics gives its box in Fixed.
    metrics->boundingBox = boxOf(*font);
    metrics->capHeight = static_cast<std::uint16_t>(font->capHeight);
    metrics->descent = static_cast<std::uint16_t>(font->descent);
    if (widths) {
        // Text fonts are measured by PDFDoc codes, the others by the encoding they are built with.
        // A code without a glyph gets width 0.
        const BaseEncoding encoding = font->builtInEncoding == BaseEncoding::standard
            ? BaseEncoding::pdfDoc
            : font->builtInEncoding;
        for (int code = 0; code < 256; ++code)
            widths[code] = glyphWidth(*font, glyphName(encoding, static_cast<std::uint8_t>(code)))
                               .value_or(0);
    }
    return true;
}

}
