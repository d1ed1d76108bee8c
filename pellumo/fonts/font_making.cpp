/*
 * Builds PDF font dictionaries from installed fonts, which FreeType opens and measures, and later
 * gives them widths, text maps and font programs. Dictionaries are put together through
 * DictionaryWriter, FaceMetrics supplies the numbers, and newCompositeFont joins both with the
 * widths packed by CidWidths. A glyph font starts without widths and gets them from
 * describeGlyphs. Text maps and programs are handed to streams as functions that run later, so
 * those functions must own what they use. Type 3 fonts take a path of their own: the names of
 * their glyphs yield the characters, and these the text map.
 */
#include "pellumo/fonts/font_making.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"
#include "pellumo/text/encodings.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>
#include <vector>

namespace pellumo::fonts {

using namespace model;

namespace {

// Who keeps the character collections of CJK fonts.
constexpr std::string_view collectionRegistry = "Adobe";

// The typed setters wrap their value in a direct object and go through object(), which returns the
// writer so that entries can be chained. get() gives the same dictionary that the setters fill, so
// entries added after it still arrive there.
class DictionaryWriter {
public:
    // Indirect for what others refer to, such as fonts and descriptors; direct for what is nested
    // in one place, such as CIDSystemInfo or an encoding.
    DictionaryWriter(CosDoc document, bool indirect)
        : document_{document}
        , dictionary_{cos::newDictionary(document, indirect, 8)}
    {
    }

    DictionaryWriter& name(const char* key, std::string_view value)
    {
        return object(key, cos::newName(document_, false, internAtom(value)));
    }
    DictionaryWriter& number(const char* key, std::int32_t value)
    {
        return object(key, cos::newInteger(document_, false, value));
    }
    DictionaryWriter& string(const char* key, std::string_view value)
    {
        return object(key,
            cos::newString(
                document_, false, value.data(), static_cast<std::int32_t>(value.size())));
    }
    DictionaryWriter& object(const char* key, CosObj value)
    {
        cos::putDictEntryString(dictionary_, key, value);
        return *this;
    }
    CosObj get() const { return dictionary_; }

private:
    CosDoc document_;
    CosObj dictionary_;
};

// The current length is the index just past the last item, so the value goes to the end.
void append(CosObj array, CosObj value)
{
    cos::insertArrayItem(array, cos::getArrayLength(array), value);
}

// Measures an installed font in thousandths of the em.
class FaceMetrics {
public:
    // Raises when the font can't be opened, since the other methods use the face without a check.
    // FreeType picks a Unicode charmap by itself, which a symbol font may lack; without a chosen
    // charmap each lookup would give glyph 0, so the first one is taken.
    explicit FaceMetrics(const InstalledFont& font)
        : face_{font.open()}
    {
        if (!face_)
            raiseError(errGeneral, ("can't read " + font.path).c_str());
        if (font.symbolic && face_->num_charmaps > 0)
            FT_Set_Charmap(face_.get(), face_->charmaps[0]);
    }

    // From font units to thousandths: at 2048 units per em, 1024 becomes 500. The division cuts
    // off the fraction, towards zero also for negative values such as a descender.
    std::int32_t scaled(long units) const
    {
        return static_cast<std::int32_t>(units * 1000 / face_->units_per_EM);
    }

    // FT_LOAD_NO_SCALE gives the advance in font units, as scaled() expects, and needs no size set
    // on the face. A glyph that FreeType can't measure counts as 0 wide instead of raising.
    std::int32_t widthOfGlyph(FT_UInt glyph) const
    {
        FT_Fixed advance = 0;
        return FT_Get_Advance(face_.get(), glyph, FT_LOAD_NO_SCALE, &advance) == 0 ? scaled(advance)
                                                                                   : 0;
    }

    // A character that the font lacks maps to glyph 0, so its width is that of the font's
    // missing-glyph shape, not 0.
    std::int32_t widthOf(char32_t character) const
    {
        return widthOfGlyph(FT_Get_Char_Index(face_.get(), character));
    }

    // The codes of a symbol font are either characters themselves or stand in a private area.
    std::int32_t widthOfSymbol(std::uint8_t code) const
    {
        constexpr char32_t symbolArea = 0xF000;
        // Code 0x41 is looked up as 0xF041 first; glyph 0 means that nothing is there, and then as
        // plain 0x41.
        const FT_UInt glyph = FT_Get_Char_Index(face_.get(), symbolArea + code);
        return glyph ? widthOfGlyph(glyph) : widthOf(code);
    }

    bool isTrueType() const { return programKindOf(face_.get()) == FontProgram::trueType; }
    FT_FaceRec_* face() const { return face_.get(); }
    // Null when the font has no such table, so callers have to check.
    const TT_OS2* os2() const
    {
        return static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face_.get(), FT_SFNT_OS2));
    }

private:
    // What face() and os2() return points into this open face, so don't keep it longer than this
    // object.
    Face face_;
};

CosObj newDescriptor(CosDoc document, const InstalledFont& font, const FaceMetrics& metrics)
{
    enum : std::int32_t { fixedPitch = 1, serif = 2, symbolic = 4, nonsymbolic = 32, italic = 64 };
    const FT_BBox& box = metrics.face()->bbox;
    // The cap height came with version 2 of this table; with an older one, or none, the entry
    // below is written as 0.
    const TT_OS2* os2 = metrics.os2();
    // The flags are distinct bits, so adding them is the same as combining them: an upright font
    // with serifs gives 2 + 32 = 34. Exactly one of symbolic and nonsymbolic is set, as the format
    // demands.
    const std::int32_t flags = (font.monospaced ? fixedPitch : 0) + (font.hasSerifs() ? serif : 0)
        + (font.symbolic ? symbolic : nonsymbolic) + (font.italic ? italic : 0);
    CosObj boxArray = cos::newArray(document, false, 4);
    for (long edge : {box.xMin, box.yMin, box.xMax, box.yMax})
        append(boxArray, cos::newInteger(document, false, metrics.scaled(edge)));
    // StemV is an estimate from the weight: 400 gives 80 and 700 gives 140. The slant of an italic
    // font is likewise a fixed -12, not measured.
    return DictionaryWriter{document, true}
        .name("Type", "FontDescriptor")
        .name("FontName", atomName(font.name))
        .number("Flags", flags)
        .object("FontBBox", boxArray)
        .number("ItalicAngle", font.italic ? -12 : 0)
        .number("Ascent", metrics.scaled(metrics.face()->ascender))
        .number("Descent", metrics.scaled(metrics.face()->descender))
        .number("CapHeight", metrics.scaled(os2 && os2->version > 1 ? os2->sCapHeight : 0))
        .number("StemV", font.weight / 5)
        .get();
}

// Whatever is neither macRoman nor standard ends up as WinAnsiEncoding, so a further base encoding
// needs a case here.
constexpr const char* nameOfEncoding(BaseEncoding encoding)
{
    return encoding == BaseEncoding::macRoman ? "MacRomanEncoding"
        : encoding == BaseEncoding::standard  ? "StandardEncoding"
                                              : "WinAnsiEncoding";
}

// A name, or a dictionary when there are differences.
CosObj newEncodingObject(CosDoc document, const SimpleEncoding& encoding)
{
    const CosObj base = cos::newName(document, false, internAtom(nameOfEncoding(encoding.base)));
    CosObj differences = cos::newArray(document, false, 16);
    // The code that would continue the current run. Names follow each other without a number as
    // long as their codes do: differences at 65, 66 and 70 are written as 65 /x /y 70 /z.
    std::size_t next = 0;
    for (std::size_t code = 0; code < encoding.differences.size(); ++code) {
        if (encoding.differences[code].empty())
            continue;
        // Code 0 equals the initial next, though no run has begun, so it needs its number
        // explicitly.
        if (code != next || code == 0)
            append(differences, cos::newInteger(document, false, static_cast<std::int32_t>(code)));
        append(differences, cos::newName(document, false, internAtom(encoding.differences[code])));
        next = code + 1;
    }
    // Each difference sets next to at least 1, so 0 means there was none and the plain name is
    // enough.
    if (next == 0)
        return base;
    return DictionaryWriter{document, false}
        .name("Type", "Encoding")
        .object("BaseEncoding", base)
        .object("Differences", differences)
        .get();
}

// [first [width ...] ...] for the runs of CIDs that aren't as wide as the default.
class CidWidths {
public:
    explicit CidWidths(CosDoc document)
        : document_{document}
        , array_{cos::newArray(document, false, 2)}
    {
    }

    // In ascending order.
    void add(std::int32_t cid, std::int32_t width)
    {
        // 1000 is the DW that newCompositeFont writes; the two must change together. Since next_
        // stays behind, a skipped CID also ends the run.
        if (width == 1000)
            return;
        // Widths 500, 600 and 400 for CIDs 1, 2 and 5 become 1 [500 600] 5 [400]. The run is put
        // in the outer array while empty and then filled through run_.
        if (!run_ || cid != next_) {
            run_ = cos::newArray(document_, false, 8);
            append(array_, cos::newInteger(document_, false, cid));
            append(array_, run_);
        }
        append(run_, cos::newInteger(document_, false, width));
        next_ = cid + 1;
    }
    // Uses the other form of the W array, three plain numbers for first, last and a common width,
    // which saves an entry for each CID of a long range.
    void addRange(std::int32_t first, std::int32_t last, std::int32_t width)
    {
        if (width != 1000)
            for (const std::int32_t number : {first, last, width})
                append(array_, cos::newInteger(document_, false, number));
    }
    CosObj get() const { return array_; }

private:
    CosDoc document_;
    CosObj array_;
    CosObj run_ = nullptr;
    std::int32_t next_ = 0;
};

CosObj newCompositeFont(CosDoc document, const InstalledFont& font, const FaceMetrics& metrics,
    std::string_view cmap, std::string_view ordering, const CidWidths& widths)
{
    // With the Identity ordering a CID is the glyph number itself, so a TrueType font can be
    // declared as CIDFontType2 with an identity map. With a real collection the CIDs are not glyph
    // numbers, and such a map would pick the wrong glyphs.
    const bool hasGlyphCodes = ordering == "Identity";
    const bool isTrueType = metrics.isTrueType() && hasGlyphCodes;
    DictionaryWriter descendant{document, true};
    descendant.name("Type", "Font")
        .name("Subtype", isTrueType ? "CIDFontType2" : "CIDFontType0")
        .name("BaseFont", atomName(font.name))
        .object("CIDSystemInfo",
            DictionaryWriter{document, false}
                .string("Registry", collectionRegistry)
                .string("Ordering", ordering)
                .number("Supplement", 0)
                .get())
        .number("DW", 1000)
        .object("W", widths.get())
        .object("FontDescriptor", newDescriptor(document, font, metrics));
    if (isTrueType)
        descendant.name("CIDToGIDMap", "Identity");
    CosObj descendants = cos::newArray(document, false, 1);
    append(descendants, descendant.get());
    return DictionaryWriter{document, true}
        .name("Type", "Font")
        .name("Subtype", "Type0")
        .name("BaseFont", std::string{atomName(font.name)}.append("-").append(cmap))
        .name("Encoding", cmap)
        .object("DescendantFonts", descendants)
        .get();
}

// The stream that the dictionary has under the key, or a new one, gets these data.
void putCompressedStream(CosObj dictionary, Atom key, DictionaryWriter&& attributes,
    std::function<std::string()> makeData)
{
    // A stream that is already there keeps its identity and just gets other data, so describing a
    // font again doesn't pile up streams. The attributes reach a stream only when it is created;
    // on later calls they are dropped, so changed ones would have no effect.
    CosObj stream = entryOf(dictionary, key);
    if (!isKind(stream, CosKind::stream)) {
        const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> nothing{
            support::openMemoryReadStream("", 0), support::closeStream};
        stream = cos::newStream(cos::getObjectDoc(dictionary), true, nothing.get(), 0, true,
            attributes.name("Filter", "FlateDecode").get(), nullptr, -1);
        cos::putDictEntry(dictionary, key, stream);
    }
    // The writer's dictionary is released here in both cases, so the caller must not use it
    // afterwards.
    cos::releaseObject(attributes.get());
    cos::makeDataLater(stream, std::move(makeData));
}

std::string hexOfText(std::u32string_view text)
{
    constexpr std::int16_t bigEndian = 0;
    std::u16string units;
    for (const char32_t character : text) {
        // Characters beyond 0xFFFF take two UTF-16 units. 0xD7C0 is 0xD800 less 0x40, which takes
        // off the 0x10000 in the same step: U+1F12F gives 0xD7C0 + 0x7C = 0xD83C and 0xDC00 +
        // 0x12F = 0xDD2F.
        if (character >= 0x10000) {
            units += static_cast<char16_t>(0xD7C0 + (character >> 10));
            units += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        } else {
            units += static_cast<char16_t>(character);
        }
    }
    return toHex(encodeUnicode(units, bigEndian));
}

// The views aren't owned, yet a map may be written long after the function that filled it has
// returned. They must therefore refer to text that stays, as string literals do.
struct CodeMap {
    std::string_view system; // what its values are
    // Each line must end with a line break, as writeCMap counts these to announce the number of
    // ranges.
    std::string_view codeSpace; // the lines of its ranges
    std::string_view kind; // bfchar for text, cidchar for glyphs
    std::vector<std::string> lines; // a code and its value each
};

// The kind decides the rest: bfchar makes a CMap of type 2, from codes to text, and cidchar one of
// type 1, from codes to CIDs.
std::string writeCMap(const CodeMap& map)
{
    constexpr std::size_t longestBlock = 100; // more lines in one are no CMap
    const auto count = [](std::size_t lines) { return std::to_string(lines) + " begin"; };
    std::string cmap = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                       "/CIDSystemInfo << "
        + std::string{map.system} + " /Supplement 0 >> def\n/CMapName /"
        + (map.kind == "bfchar" ? "GlyphText" : "ShownText") + " def\n/CMapType "
        + (map.kind == "bfchar" ? "2" : "1") + " def\n"
        + count(static_cast<std::size_t>(std::ranges::count(map.codeSpace, '\n')))
        + "codespacerange\n" + std::string{map.codeSpace} + "endcodespacerange\n";
    for (std::size_t line = 0; line < map.lines.size(); ++line) {
        // A block opens with its own number of lines and closes when full or at the last line: 250
        // lines make blocks of 100, 100 and 50. Without lines no block is written.
        if (line % longestBlock == 0)
            cmap.append(count(std::min(map.lines.size() - line, longestBlock)))
                .append(map.kind)
                .append("\n");
        cmap += map.lines[line] + "\n";
        if (line % longestBlock == longestBlock - 1 || line + 1 == map.lines.size())
            cmap.append("end").append(map.kind).append("\n");
    }
    return cmap + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

constexpr std::string_view textSystem = "/Registry (Pellumo) /Ordering (UCS)";

// Codes are two bytes, the glyph numbers: glyph 36 with the text A gives <0024> <0041>. A text may
// have several characters.
std::string toUnicodeCMap(const GlyphTexts& texts)
{
    CodeMap map{textSystem, "<0000> <FFFF>\n", "bfchar", {}};
    for (const auto& [glyph, text] : texts) {
        char code[8];
        std::snprintf(code, sizeof code, "<%04X>", glyph);
        map.lines.push_back(std::string{code} + " <" + hexOfText(text) + ">");
    }
    return writeCMap(map);
}

// TeX calls the glyphs of a bitmap font a0 to a255, by their codes. These are of its encoding T1;
// the ligatures before 0x10 are of an older one, and stand in texts more often than what T1 has
// there. 0 for an accent.
char32_t texCharacter(std::uint8_t code)
{
    static constexpr std::pair<std::uint8_t, std::u32string_view> others[] = {
        {0x0B, U"ﬀﬁﬂﬃﬄ“”„«»–—"},
        {0x19, U"ıȷﬀﬁﬂﬃﬄ"},
        {0x27, U"’"},
        {0x60, U"‘"},
        {0x7F, U"-"},
        {0x80, U"ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§"},
        {0xA0, U"ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£"},
        {0xD7, U"Œ"},
        {0xDF, U"ẞ"},
        {0xF7, U"œ"},
        {0xFF, U"ß"},
    };
    // Each row covers consecutive codes from its first: 0x8A is the item at 10 in the row of 0x80,
    // Ł. Codes in no row stand for themselves from 0x20 on, where T1 agrees with ASCII or Latin-1;
    // below that they give 0.
    for (const auto& [first, characters] : others)
        if (code >= first && code < first + characters.size())
            return characters[code - first];
    return code < 0x20 ? 0 : code;
}

// Its signs, as currencies, come from a font of their own, with the encoding TS1. 0 for what has
// others.
char32_t texSign(std::uint8_t code)
{
    // The signs fill 0x80 to 0xBF without a gap, so adding or removing one would shift those after
    // it: 0xBF is the item at 63, €. As UTF-32, a sign beyond 0xFFFF still takes one place.
    static constexpr std::u32string_view signs
        = U"˘ˇ˝‶†‡‖‰•℃$¢ƒ₡₩₦₲₱₤℞‽⸘₫™‱¶฿№⁒℮◦℠"
          U"⁅⁆¢£¤¥¦§¨©ª🄯¬℗®¯°±²³´µ¶·※¹º√¼½¾€";
    constexpr std::uint8_t first = 0x80;
    if (code >= first && code < first + signs.size())
        return signs[code - first];
    return code == 0xD6 ? U'×' : code == 0xF6 ? U'÷' : 0;
}

// Those of a ligature, which a voice may not know.
std::u32string_view lettersOf(const char32_t& character)
{
    static constexpr std::array<std::u32string_view, 5> ligatures{
        U"ff", U"fi", U"fl", U"ffi", U"ffl"};
    constexpr char32_t first = U'ﬀ';
    const bool isLigature = character >= first && character - first < ligatures.size();
    return isLigature ? ligatures[character - first] : std::u32string_view{&character, 1};
}

}

// A numbered name such as a65 tells just the code, so the font as a whole has to show which
// encoding is meant. With a191 alone, 0xBF is a sign and gives €; if a65 is there too, which is no
// sign, the font is read as text and 0xBF gives £. Names of other forms are looked up one by one.
// Codes beyond the list of names stay 0.
std::array<char32_t, 256> charactersOfType3(CosObj fontDictionary)
{
    std::array<char32_t, 256> characters{};
    const std::vector<std::string_view> names = glyphNamesOf(fontDictionary);
    const auto isNumbered
        = [&](std::size_t code) { return names[code] == "a" + std::to_string(code); };
    bool areSigns = true; // no text has nothing but these
    for (std::size_t code = 0; code < names.size(); ++code)
        areSigns = areSigns && (!isNumbered(code) || texSign(static_cast<std::uint8_t>(code)));
    for (std::size_t code = 0; code < names.size(); ++code) {
        const auto byte = static_cast<std::uint8_t>(code);
        characters[code] = !isNumbered(code) ? glyphCharacter(names[code])
            : areSigns                       ? texSign(byte)
                                             : texCharacter(byte);
    }
    return characters;
}

std::string textMapOfType3(CosObj fontDictionary)
{
    CodeMap map{textSystem, "<00> <FF>\n", "bfchar", {}};
    // The counter advances in snprintf for each character, also for those left out below;
    // otherwise later codes would slip.
    for (unsigned code = 0; const char32_t character : charactersOfType3(fontDictionary)) {
        char digits[8];
        std::snprintf(digits, sizeof digits, "<%02X>", code++);
        if (character)
            map.lines.push_back(std::string{digits} + " <" + hexOfText(lettersOf(character)) + ">");
    }
    return writeCMap(map);
}

// The view may point into differences, so it holds only while this encoding lives unchanged.
std::string_view SimpleEncoding::glyph(std::uint8_t code) const
{
    return differences[code].empty() ? glyphName(base, code) : std::string_view{differences[code]};
}

char32_t SimpleEncoding::character(std::uint8_t code) const
{
    return glyphCharacter(glyph(code));
}

CosObj newSimpleFont(CosDoc document, const InstalledFont& font, const SimpleEncoding& encoding)
{
    // Codes below 32 get no width. The array has 256 - 32 = 224 items, which must match FirstChar
    // and LastChar.
    constexpr int firstCode = 32;
    const FaceMetrics metrics{font};
    CosObj widths = cos::newArray(document, true, 256 - firstCode);
    for (int code = firstCode; code < 256; ++code) {
        const auto byte = static_cast<std::uint8_t>(code);
        const std::int32_t width = font.symbolic ? metrics.widthOfSymbol(byte)
                                                 : metrics.widthOf(encoding.character(byte));
        append(widths, cos::newInteger(document, false, width));
    }
    DictionaryWriter dictionary{document, true};
    dictionary.name("Type", "Font")
        .name("Subtype", metrics.isTrueType() ? "TrueType" : "Type1")
        .name("BaseFont", atomName(font.name))
        .number("FirstChar", firstCode)
        .number("LastChar", 255)
        .object("Widths", widths)
        .object("FontDescriptor", newDescriptor(document, font, metrics));
    // Without this entry, viewers use the encoding built into the symbol font, the one by which
    // widthOfSymbol measured.
    if (!font.symbolic)
        dictionary.object("Encoding", newEncodingObject(document, encoding));
    return dictionary.get();
}

CosObj newCollectionFont(CosDoc document, const InstalledFont& font, std::string_view cmap)
{
    const FaceMetrics metrics{font};
    CidWidths widths{document};
    // CID 1 is the space, 1 + 0x1F = 0x20, and CID 95 the tilde, 0x7E.
    for (std::int32_t cid = 1; cid <= 95; ++cid) // the ASCII characters, in every collection
        widths.add(cid, metrics.widthOf(static_cast<char32_t>(cid + 0x1F)));
    // Half-width katakana and Hangul are narrower than the em, and all as wide as each other.
    if (font.ordering == "Japan1")
        widths.addRange(327, 389, metrics.widthOf(U'ｱ'));
    // One syllable is measured for both ranges. For other collections, what lies beyond the ASCII
    // characters keeps the default of 1000.
    if (font.ordering == "Korea1")
        for (const auto& [first, last] : {std::pair{1086, 3435}, {9333, 18154}})
            widths.addRange(first, last, metrics.widthOf(U'가'));
    return newCompositeFont(document, font, metrics, cmap, font.ordering, widths);
}

CosObj newGlyphFont(CosDoc document, const InstalledFont& font, std::string_view cmap)
{
    return newCompositeFont(
        document, font, FaceMetrics{font}, cmap, "Identity", CidWidths{document});
}

std::map<std::uint16_t, std::int32_t> widthsOfGlyphs(
    const InstalledFont& font, const std::set<std::uint16_t>& glyphs)
{
    std::map<std::uint16_t, std::int32_t> widths;
    const FaceMetrics metrics{font};
    for (const std::uint16_t glyph : glyphs)
        widths.emplace(glyph, metrics.widthOfGlyph(glyph));
    return widths;
}

GlyphTexts textsOfGlyphs(const InstalledFont& font)
{
    GlyphTexts texts;
    const FaceMetrics metrics{font};
    FT_UInt glyph = 0;
    // Characters come in ascending order, and try_emplace keeps the first for a glyph: when space
    // and U+00A0 share one, it stands for the space. FreeType sets the glyph to 0 after the last
    // character, which ends the loop.
    for (FT_ULong character = FT_Get_First_Char(metrics.face(), &glyph); glyph != 0;
         character = FT_Get_Next_Char(metrics.face(), character, &glyph))
        texts.try_emplace(static_cast<std::uint16_t>(glyph), 1, static_cast<char32_t>(character));
    return texts;
}

// Expects a composite font, whose descendant gets the new W array in place of the old one. The map
// is sorted by glyph, as CidWidths needs.
void describeGlyphs(CosObj fontDictionary, const InstalledFont& font, const GlyphTexts& texts)
{
    const FaceMetrics metrics{font};
    const CosDoc document = cos::getObjectDoc(fontDictionary);
    CidWidths widths{document};
    for (const auto& [glyph, text] : texts)
        widths.add(glyph, metrics.widthOfGlyph(glyph));
    cos::putDictEntry(descendantFont(fontDictionary), "W"_atom, widths.get());
    GlyphTexts known = texts;
    // A glyph without text has got its width above but gets no line in the text map.
    std::erase_if(known, [](const auto& glyph) { return glyph.second.empty(); });
    putCompressedStream(fontDictionary, "ToUnicode"_atom, DictionaryWriter{document, false},
        [known = std::move(known)] { return toUnicodeCMap(known); });
}

std::set<std::uint32_t> describeCharacters(
    CosObj fontDictionary, const InstalledFont& font, const std::set<char32_t>& characters)
{
    // Three ranges let a reader tell the length of a code from its start: 0xD800 to 0xDBFF opens a
    // code of four bytes, anything else has two.
    constexpr std::string_view utf16 = "<0000> <D7FF>\n<D800DC00> <DBFFDFFF>\n<E000> <FFFF>\n";
    const FaceMetrics metrics{font};
    CodeMap glyphs{"/Registry (Adobe) /Ordering (Identity)", utf16, "cidchar", {}};
    CodeMap texts{textSystem, utf16, "bfchar", {}};
    // Several characters may share a glyph, and their order isn't that of the glyphs. The map
    // leaves one width for each glyph, in the ascending order that CidWidths needs.
    std::map<FT_UInt, std::int32_t> widthOfGlyph;
    for (const char32_t character : characters) {
        const FT_UInt glyph = FT_Get_Char_Index(metrics.face(), character);
        const std::string code = "<" + hexOfText({&character, 1}) + "> ";
        // The same code leads to the glyph in one map and to itself in the other, as the codes are
        // already UTF-16: <0041> 36 here and <0041> <0041> below. A character that the font lacks
        // leads to glyph 0, which is then in the result too.
        glyphs.lines.push_back(code + std::to_string(glyph));
        texts.lines.push_back(code + code);
        widthOfGlyph.emplace(glyph, metrics.widthOfGlyph(glyph));
    }
    const CosDoc document = cos::getObjectDoc(fontDictionary);
    CidWidths widths{document};
    for (const auto& [glyph, width] : widthOfGlyph)
        widths.add(static_cast<std::int32_t>(glyph), width);
    // Made for its descendant, whose CIDs are glyph numbers. The given dictionary stays the font,
    // so references to it still hold.
    const CosObj byGlyphs
        = newCompositeFont(document, font, metrics, "Identity-H", "Identity", widths);
    cos::putDictEntry(
        fontDictionary, "DescendantFonts"_atom, entryOf(byGlyphs, "DescendantFonts"_atom));
    cos::putDictEntry(fontDictionary, "BaseFont"_atom, cos::newName(document, false, font.name));
    // On the first call Encoding may be the name of a predefined CMap, which the stream replaces.
    // CMapName has to agree with the name that writeCMap puts in the data.
    putCompressedStream(fontDictionary, "Encoding"_atom,
        std::move(
            DictionaryWriter{document, false}
                .name("Type", "CMap")
                .name("CMapName", "ShownText")
                .object("CIDSystemInfo", entryOf(descendantFont(byGlyphs), "CIDSystemInfo"_atom))),
        [glyphs = std::move(glyphs)] { return writeCMap(glyphs); });
    putCompressedStream(fontDictionary, "ToUnicode"_atom, DictionaryWriter{document, false},
        [texts = std::move(texts)] { return writeCMap(texts); });
    std::set<std::uint32_t> all;
    for (const auto& [glyph, width] : widthOfGlyph)
        all.insert(glyph);
    return all;
}

// The key and the subtype tell a reader the format of the program: FontFile2 for TrueType, else
// FontFile3 with Type1C for a simple font or CIDFontType0C for a composite one. What makeProgram
// returns has to fit, as nothing here checks it.
void putProgram(CosObj fontDictionary, std::function<std::string()> makeProgram, bool isTrueType)
{
    const CosDoc document = cos::getObjectDoc(fontDictionary);
    DictionaryWriter attributes{document, false};
    if (isTrueType)
        attributes.number("Length1", 0); // known when it is made
    else
        attributes.name(
            "Subtype", isNull(descendantFont(fontDictionary)) ? "Type1C" : "CIDFontType0C");
    putCompressedStream(fontDescriptor(fontDictionary),
        isTrueType ? "FontFile2"_atom : "FontFile3"_atom, std::move(attributes),
        std::move(makeProgram));
}

}
