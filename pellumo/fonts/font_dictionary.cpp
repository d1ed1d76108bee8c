/*
 * Reads PDF font dictionaries: their kind, descriptor, name and CJK collection, the standard font
 * most like them, and the width of a string set in them. The constructor of WidthReader settles
 * what the codes mean and where the widths come from: the W ranges of a Type0 font, the Widths
 * array, or a standard font where that array is missing or empty. widthOf then cuts the string
 * into codes and adds up their widths. Codes and widths from the dictionary are clamped before
 * use.
 */
#include "pellumo/fonts/font_dictionary.h"

#include "pellumo/api/limits.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <cctype>
#include <string>

namespace pellumo::fonts {

using namespace model;

namespace {

bool contains(std::string_view text, std::string_view part)
{
    return text.find(part) != text.npos;
}

std::string_view textOf(Atom name)
{
    const char* text = atomName(name);
    return text ? text : "";
}

BaseEncoding baseEncoding(Atom name, BaseEncoding builtIn)
{
    const std::string_view text = textOf(name);
    if (text == "WinAnsiEncoding")
        return BaseEncoding::winAnsi;
    if (text == "MacRomanEncoding")
        return BaseEncoding::macRoman;
    if (text == "StandardEncoding")
        return BaseEncoding::standard;
    return builtIn;
}

// The collections all begin with the printable ASCII characters. For the rest of Unicode only the
// half-width forms and Hangul are told from the characters that are one em wide.
std::int32_t cidOfCharacter(std::uint32_t character)
{
    constexpr std::int32_t halfWidthKatakana = 327, firstHangul = 1086;
    // The space becomes 1, and A, which is 0x41, becomes 0x41 - 0x1F = 34.
    if (character >= 0x20 && character < 0x7F)
        return static_cast<std::int32_t>(character) - 0x1F;
    if (character >= 0xAC00 && character <= 0xD7A3) // which are all as wide as the first
        return firstHangul;
    // U+FF71 is 16 past the first, so it becomes 327 + 16 = 343.
    if (character >= 0xFF61 && character <= 0xFF9F)
        return halfWidthKatakana + static_cast<std::int32_t>(character - 0xFF61);
    // No CID, so widthOfCid normally answers with the default width.
    return -1;
}

// Character codes and CIDs have sixteen bits at most; -1 and 0x10000 stand for all that are none.
std::int32_t codeOr(CosObj number, std::int32_t fallback)
{
    // The clamp keeps later sums such as first + k far from overflow; 70000 becomes 65536.
    return std::clamp(integerOr(number, fallback), -1, 0x10000);
}

Fixed widthOr(CosObj number, Fixed fallback)
{
    return limited(fixedOr(number, fallback), maxGlyphMeasure);
}

}

bool isFontDictionary(CosObj object)
{
    // Goes by the Subtype alone. The descendant of a Type0 font, a CIDFont, is not accepted.
    const Atom kind = isDictionary(object) ? nameOf(entryOf(object, "Subtype"_atom)) : Atom::none;
    return kind == "Type1"_atom || kind == "TrueType"_atom || kind == "Type0"_atom
        || kind == "Type3"_atom || kind == "MMType1"_atom;
}

CosObj descendantFont(CosObj font)
{
    return itemOf(entryOf(font, "DescendantFonts"_atom), 0);
}

CosObj fontDescriptor(CosObj font)
{
    // A Type0 font has its descriptor in its descendant, not in its own dictionary.
    if (nameOf(entryOf(font, "Subtype"_atom)) == "Type0"_atom)
        font = descendantFont(font);
    return entryOf(font, "FontDescriptor"_atom);
}

bool isFontProgramEmbedded(CosObj font)
{
    const CosObj descriptor = fontDescriptor(font);
    return !isNull(entryOf(descriptor, "FontFile"_atom))
        || !isNull(entryOf(descriptor, "FontFile2"_atom))
        || !isNull(entryOf(descriptor, "FontFile3"_atom));
}

std::string_view baseFontName(CosObj font)
{
    std::string_view name = textOf(nameOf(entryOf(font, "BaseFont"_atom)));
    // ABCDEF+Arial becomes Arial. The name must be longer than 7 so that something is left after
    // the plus sign.
    const bool isSubset = name.size() > 7 && name[6] == '+'
        && std::all_of(name.begin(), name.begin() + 6,
            [](unsigned char letter) { return std::isupper(letter); });
    return isSubset ? name.substr(7) : name;
}

// Without an exact match, parts of the name decide, and Courier or Mono goes before Times or
// Serif. A name such as AnySerif-BoldOblique gives Times-BoldItalic, as Times calls its slanted
// styles Italic.
const StandardFont& standardFontLike(std::string_view name)
{
    if (const StandardFont* exact = findStandardFont(name))
        return *exact;
    const bool isCourier = contains(name, "Courier") || contains(name, "Mono");
    const bool isTimes = contains(name, "Times") || contains(name, "Serif");
    const bool isBold = contains(name, "Bold");
    const bool isItalic = contains(name, "Italic") || contains(name, "Oblique");
    std::string like = isCourier ? "Courier" : isTimes ? "Times" : "Helvetica";
    const std::string_view slanted = isTimes ? "Italic" : "Oblique";
    // The result is dereferenced below, so what is put together here must be the exact name of a
    // standard font. Only Times has a suffix for its plain style.
    if (isBold || isItalic)
        like.append("-").append(isBold ? "Bold" : "").append(isItalic ? slanted : "");
    else if (isTimes)
        like += "-Roman";
    return *findStandardFont(like);
}

std::string_view cjkOrdering(CosObj font)
{
    const CosObj info = entryOf(descendantFont(font), "CIDSystemInfo"_atom);
    const std::string_view ordering = bytesOf(entryOf(info, "Ordering"_atom));
    // Returns the literal and not the bytes of the document, so the view stays good after the
    // document is gone.
    for (std::string_view known : {"Japan1", "CNS1", "GB1", "Korea1"})
        if (ordering == known)
            return known;
    return {};
}

// The same numbers as in fontNameOfScript: Japan1 gives 1, which leads to the Japanese font there.
std::int32_t scriptOfOrdering(std::string_view ordering)
{
    return ordering == "Japan1" ? 1
        : ordering == "CNS1"    ? 2
        : ordering == "Korea1"  ? 3
        : ordering == "GB1"     ? 25
                                : 0;
}

WidthReader::WidthReader(CosObj font)
    : font_{font}
{
    if (!isFontDictionary(font))
        raiseError(errBadParameter, "a font dictionary was expected");
    if (nameOf(entryOf(font, "Subtype"_atom)) == "Type0"_atom) {
        const std::string_view cmap = textOf(nameOf(entryOf(font, "Encoding"_atom)));
        codeSpace_ = &CodeSpace::named(cmap);
        // The name of the CMap alone decides whether a code is Unicode, already a CID, or in an
        // older CJK encoding.
        codes_ = contains(cmap, "UCS2") || contains(cmap, "UTF16") ? CodeKind::unicode
            : cmap.empty() || cmap.starts_with("Identity")         ? CodeKind::cid
                                                                   : CodeKind::legacyCjk;
        const CosObj descendant = descendantFont(font);
        defaultWidth_ = widthOr(entryOf(descendant, "DW"_atom), fixedFromInt(1000));
        readCidWidths(entryOf(descendant, "W"_atom));
        return;
    }
    defaultWidth_ = widthOr(entryOf(fontDescriptor(font), "MissingWidth"_atom), 0);
    // standard_ and glyphNames_ are set together, and widthOfCode relies on that.
    if (lengthOf(entryOf(font, "Widths"_atom)) == 0) {
        standard_ = &standardFontLike(baseFontName(font));
        glyphNames_ = glyphNamesOf(font);
    }
}

// [first [width ...] first last width ...], in any mixture.
void WidthReader::readCidWidths(CosObj array)
{
    // [1 [500 600] 10 20 700] gives CID 1 a width of 500, CID 2 one of 600, and 10 to 20 one of
    // 700. The first form takes two items and the second three.
    const std::int32_t length = lengthOf(array);
    for (std::int32_t i = 0; i + 1 < length;) {
        const std::int32_t first = codeOr(itemOf(array, i), 0);
        const CosObj second = itemOf(array, i + 1);
        if (isKind(second, CosKind::array)) {
            for (std::int32_t k = 0; k < lengthOf(second); ++k)
                ranges_.push_back({first + k, first + k, widthOr(itemOf(second, k), 0)});
            i += 2;
        } else {
            ranges_.push_back({first, codeOr(second, first), widthOr(itemOf(array, i + 2), 0)});
            i += 3;
        }
    }
    // widthOfCid needs the ranges in order of first. Those with the same first keep their order in
    // the array, and the last of them wins.
    std::ranges::stable_sort(ranges_, {}, &Range::first);
}

Fixed WidthReader::widthOfCid(std::int32_t cid) const
{
    // Finds the first range that begins after cid, so the one before it is the only candidate.
    // With ranges at 1, 2 and 10 to 20, CID 15 falls in the last, while 25 lies beyond its end and
    // gets the default.
    const auto after = std::ranges::upper_bound(ranges_, cid, {}, &Range::first);
    if (after == ranges_.begin() || std::prev(after)->last < cid)
        return defaultWidth_;
    return std::prev(after)->width;
}

std::vector<std::string_view> glyphNamesOf(CosObj font)
{
    const CosObj encoding = entryOf(font, "Encoding"_atom);
    // Encoding is either the name of an encoding or a dictionary that starts from one and lists
    // differences.
    const Atom base = isDictionary(encoding) ? nameOf(entryOf(encoding, "BaseEncoding"_atom))
                                             : nameOf(encoding);
    const BaseEncoding start
        = baseEncoding(base, standardFontLike(baseFontName(font)).builtInEncoding);
    std::vector<std::string_view> names;
    for (int code = 0; code < 256; ++code)
        names.push_back(glyphName(start, static_cast<std::uint8_t>(code)));
    const CosObj differences = entryOf(encoding, "Differences"_atom);
    // A number sets the code and each name after it takes the next one: [65 /Alpha /Beta 97
    // /Gamma] changes 65, 66 and 97. Codes that don't fit a byte are counted but change nothing.
    std::int32_t code = 0;
    for (std::int32_t i = 0; i < lengthOf(differences); ++i) {
        const CosObj item = itemOf(differences, i);
        if (isNumber(item)) {
            code = codeOr(item, 0);
        } else {
            if (code >= 0 && code < 256)
                names[static_cast<std::size_t>(code)] = textOf(nameOf(item));
            ++code;
        }
    }
    return names;
}

Fixed WidthReader::widthOfCode(std::uint8_t code) const
{
    // A glyph that the standard font lacks has no width.
    if (standard_)
        return fixedFromInt(glyphWidth(*standard_, glyphNames_[code]).value_or(0));
    const CosObj widths = entryOf(font_, "Widths"_atom);
    // Widths begins at FirstChar: with 32 there, code 65 has index 33.
    const std::int32_t index = code - codeOr(entryOf(font_, "FirstChar"_atom), 0);
    if (index < 0 || index >= lengthOf(widths))
        return defaultWidth_;
    return widthOr(itemOf(widths, index), defaultWidth_);
}

Fixed WidthReader::widthOfOne(std::string_view code) const
{
    // The first byte is the highest: 0x82 0xA0 becomes 0x82A0.
    std::uint32_t value = 0;
    for (const char byte : code)
        value = value << 8 | static_cast<std::uint8_t>(byte);
    switch (codes_) {
    case CodeKind::singleByte:
        return widthOfCode(static_cast<std::uint8_t>(value));
    case CodeKind::cid:
        return widthOfCid(static_cast<std::int32_t>(value));
    case CodeKind::unicode:
        // A code of four bytes, such as the surrogate pair 0xD83DDE00, is in none of the known
        // ranges and gets the default width.
        return widthOfCid(cidOfCharacter(value));
    case CodeKind::legacyCjk:
        break;
    }
    // 0xB1 becomes 0xFF71, whose CID is 343.
    constexpr std::uint32_t katakana = 0xFF61 - 0xA1; // from the half-width ones of Shift-JIS
    // Codes of more than one byte are taken to be as wide as the default.
    return code.size() > 1 ? defaultWidth_
                           : widthOfCid(cidOfCharacter(value < 0x80 ? value : value + katakana));
}

Fixed WidthReader::widthOf(std::string_view bytes) const
{
    // Divided once at the end, so that rounding doesn't build up from code to code.
    std::int64_t thousandths = 0;
    while (!bytes.empty()) {
        // Without a code space each byte is a code. The length must be at least 1 and no more than
        // what is left, or the loop would not end properly.
        const std::size_t length = codeSpace_ ? codeSpace_->lengthOfCode(bytes) : 1;
        thousandths += widthOfOne(bytes.substr(0, length));
        bytes.remove_prefix(length);
    }
    return static_cast<Fixed>(thousandths / 1000);
}

}
