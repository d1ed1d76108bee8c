/*
 * Turns Unicode text into the codes by which a PDF font shows it. GetFontTextEncoding looks at the
 * font's encoding, from the plainest evidence to the vaguest, and fills in a byte map, a code map,
 * glyph codes or a host encoding. EncodeCharForFont and ConvertFormStringForFont then use
 * whichever is there, for one character and for a whole string. Both test them in the same order,
 * so that single characters and whole strings get the same codes. The byte and code maps of the
 * named encodings are built from the tables below when the program is compiled.
 */
#include "forms/fields/appearance/fonts/font_text_encoding.h"

#include "forms/fields/appearance/fonts/glyph_names.h"
#include "forms/fields/appearance/fonts/measured_font.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string_view>

using namespace std::string_view_literals;

namespace {

using ByteMap = FontTextEncoding::ByteMap;
using CodeMap = FontTextEncoding::CodeMap;

constexpr std::int32_t pdfDocHostEncoding = -10;
constexpr std::int32_t noScript = -1, romanScript = 0, unicodeScript = 32;
constexpr std::uint8_t pdfDocBullet = 0x80;
constexpr std::uint8_t winAnsiBullet = 0x95;
constexpr std::uint8_t macRomanBullet = 0xA5;

// The characters of the codes from 0x80 on, and those that PDFDocEncoding has from 0x18 on. 0 where
// there is none.
constexpr char16_t pdfDocLow[] = {0x02D8, 0x02C7, 0x02C6, 0x02D9, 0x02DD, 0x02DB, 0x02DA, 0x02DC};
// This table goes one code further than the one for WinAnsi, up to 0xA0, where PDFDocEncoding has
// the Euro sign.
constexpr char16_t pdfDocHigh[]
    = {0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039, 0x203A, 0x2212,
        0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A, 0x2122, 0xFB01, 0xFB02, 0x0141,
        0x0152, 0x0160, 0x0178, 0x017D, 0x0131, 0x0142, 0x0153, 0x0161, 0x017E, 0, 0x20AC};
constexpr char16_t winAnsiHigh[] = {0x20AC, 0, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0, 0x017D, 0, 0, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0, 0x017E, 0x0178};
constexpr char16_t macRomanHigh[] = {0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1,
    0x00E0, 0x00E2, 0x00E4, 0x00E3, 0x00E5, 0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC,
    0x00EE, 0x00EF, 0x00F1, 0x00F3, 0x00F2, 0x00F4, 0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC,
    0x2020, 0x00B0, 0x00A2, 0x00A3, 0x00A7, 0x2022, 0x00B6, 0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4,
    0x00A8, 0, 0x00C6, 0x00D8, 0, 0x00B1, 0, 0, 0x00A5, 0x00B5, 0, 0, 0, 0, 0, 0x00AA, 0x00BA, 0,
    0x00E6, 0x00F8, 0x00BF, 0x00A1, 0x00AC, 0, 0x0192, 0, 0, 0x00AB, 0x00BB, 0x2026, 0x00A0, 0x00C0,
    0x00C3, 0x00D5, 0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D, 0x2018, 0x2019, 0x00F7, 0,
    0x00FF, 0x0178, 0x2044, 0x00A4, 0x2039, 0x203A, 0xFB01, 0xFB02, 0x2021, 0x00B7, 0x201A, 0x201E,
    0x2030, 0x00C2, 0x00CA, 0x00C1, 0x00CB, 0x00C8, 0x00CD, 0x00CE, 0x00CF, 0x00CC, 0x00D3, 0x00D4,
    0, 0x00D2, 0x00DA, 0x00DB, 0x00D9, 0x0131, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x02DA,
    0x00B8, 0x02DD, 0x02DB, 0x02C7};
constexpr char16_t standardHigh[] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x00A1, 0x00A2, 0x00A3, 0x2044, 0x00A5, 0x0192, 0x00A7,
    0x00A4, 0x0027, 0x201C, 0x00AB, 0x2039, 0x203A, 0xFB01, 0xFB02, 0, 0x2013, 0x2020, 0x2021,
    0x00B7, 0, 0x00B6, 0x2022, 0x201A, 0x201E, 0x201D, 0x00BB, 0x2026, 0x2030, 0, 0x00BF, 0, 0x0060,
    0x00B4, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x00A8, 0, 0x02DA, 0x00B8, 0, 0x02DD, 0x02DB,
    0x02C7, 0x2014, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x00C6, 0, 0x00AA, 0, 0, 0, 0,
    0x0141, 0x00D8, 0x0152, 0x00BA, 0, 0, 0, 0, 0, 0x00E6, 0, 0, 0, 0x0131, 0, 0, 0x0142, 0x00F8,
    0x0153, 0x00DF, 0, 0, 0, 0};
// characterOf takes a code behind the end of a table for the character of the same number, so a
// lost entry would shift the characters after it and go unnoticed. 33 entries reach from 0x80 to
// 0xA0, 32 to 0x9F and 128 to 0xFF.
static_assert(std::size(pdfDocHigh) == 33 && std::size(winAnsiHigh) == 32);
static_assert(std::size(macRomanHigh) == 128 && std::size(standardHigh) == 128);

// Codes outside the table stand for the character of the same number, except for control codes,
// which give 0. So 0xE9 is é with the WinAnsi table, which ends at 0x9F, while the Mac table has
// its own entry for that code and é at 0x8E.
template <std::size_t count>
constexpr char16_t characterOf(std::size_t code, const char16_t (&high)[count])
{
    if (code >= 0x80 && code < 0x80 + count)
        return high[code - 0x80];
    return code < 0x20 || code == 0x7F ? 0 : static_cast<char16_t>(code);
}

// Goes from a byte of PDFDocEncoding to its character and then searches the other encoding for
// that character. The Euro sign is 0xA0 in PDFDocEncoding and becomes 0x80 in WinAnsi; MacRoman as
// given here has none, so there it becomes the bullet 0xA5.
template <std::size_t count>
constexpr ByteMap byteMapTo(const char16_t (&high)[count], std::uint8_t bullet)
{
    ByteMap map{};
    for (std::size_t byte = 0; byte < map.size(); ++byte) {
        // The codes from 0x18 to 0x1F are handled first because characterOf would drop them as
        // control codes. 0xAD has no character in PDFDocEncoding, but characterOf would return
        // U+00AD for it.
        const char16_t character = byte >= 0x18 && byte < 0x20 ? pdfDocLow[byte - 0x18]
            : byte == 0xAD                                     ? 0
                                                               : characterOf(byte, pdfDocHigh);
        // Line ends survive, as text is split at them; they are below the codes searched here.
        map[byte] = byte == '\n' || byte == '\r' ? static_cast<std::uint8_t>(byte) : bullet;
        // Without the test for 0, a byte that has no character would match the gaps of the other
        // table, such as 0x81 in WinAnsi.
        for (std::size_t code = 0x20; character && code < 256; ++code)
            if (characterOf(code, high) == character)
                map[byte] = static_cast<std::uint8_t>(code);
    }
    return map;
}

constexpr ByteMap toWinAnsi = byteMapTo(winAnsiHigh, winAnsiBullet);
constexpr ByteMap toMacRoman = byteMapTo(macRomanHigh, macRomanBullet);

// The reverse view of an encoding: which character each code shows. Gaps are filled with the
// number 0x95, which as a character is a control code, so a search for a letter or for the bullet
// U+2022 passes over them.
template <std::size_t count> constexpr CodeMap charactersOf(const char16_t (&high)[count])
{
    CodeMap map{};
    for (std::size_t code = 0; code < map.size(); ++code) {
        const char16_t character
            = code == '\n' || code == '\r' ? static_cast<char16_t>(code) : characterOf(code, high);
        map[code] = character ? character : winAnsiBullet;
    }
    return map;
}

constexpr CodeMap winAnsiCharacters = charactersOf(winAnsiHigh);
// The standard encoding has curly quotes at the two ASCII codes where others have straight ones.
// The straight ones are at 0xA9 and 0xC1 in the table, so an apostrophe becomes 0xA9; without
// these two lines it would be found at 0x27 first and be shown as a curly quote.
constexpr CodeMap standardCharacters = [] {
    CodeMap map = charactersOf(standardHigh);
    map['\''] = 0x2019;
    map['`'] = 0x2018;
    return map;
}();

bool contains(const char* text, std::string_view part)
{
    // A font without an encoding name comes here with null, which counts as not containing the
    // part.
    return text && std::string_view{text}.find(part) != std::string_view::npos;
}

bool isUnicodeCMap(const char* name)
{
    return contains(name, "UCS2") || contains(name, "UTF16");
}

// A number in the array sets the code, and each name after it takes the next one: [128 /Euro
// /uni0416] puts the Euro sign at 128 and Ж at 129. The map comes in by value, so when the host
// fails halfway the caller's map is unchanged.
CodeMap readDifferences(CosObj differences, CodeMap map)
{
    std::int32_t code = 0;
    const std::int32_t length = Cos.getArrayLength(differences);
    for (std::int32_t i = 0; i < length; ++i) {
        const CosObj item = Cos.getArrayItem(differences, i);
        const CosKind kind = Cos.getObjectType(item);
        if (kind == CosKind::integer) {
            code = Cos.getInteger(item);
        } else if (kind == CosKind::fixed) {
            // A real number loses its fraction, so 200.9 counts as 200.
            code = Cos.getFixed(item) / fixedOne;
        } else if (kind == CosKind::name) {
            // Names at codes outside the map are skipped. A glyph name without a known character
            // still takes up its code, or the names after it would slip down by one.
            if (code >= 0 && code < 256) {
                const char16_t character
                    = GlyphCharacter(Core.getAtomString(Cos.getNameAtom(item)));
                map[static_cast<std::size_t>(code)] = character ? character : winAnsiBullet;
            }
            // Counting stops at 256, so a long list of names can't make the number overflow.
            if (code < 256)
                ++code;
        }
    }
    return map;
}

// Unicode has some letters twice, and glyph names mean either.
constexpr char16_t twinOf(char16_t character)
{
    constexpr struct {
        char16_t letter, sign;
    } twins[] = {{0x0394, 0x2206}, {0x03A9, 0x2126}, {0x03BC, 0x00B5}};
    for (const auto [letter, sign] : twins) {
        if (character == letter)
            return sign;
        if (character == sign)
            return letter;
    }
    return character;
}

// Tries the character, then its twin, then the bullet, and takes the lowest code that shows it. If
// the font has no bullet either, the answer is 0x95, whatever the font shows there.
char codeFor(const CodeMap& map, char16_t character)
{
    auto found = std::ranges::find(map, character);
    if (found == map.end())
        found = std::ranges::find(map, twinOf(character));
    if (found == map.end())
        found = std::ranges::find(map, u'\u2022');
    return static_cast<char>(found == map.end() ? winAnsiBullet : found - map.begin());
}

// The font's missing glyph when it doesn't even have a bullet.
std::string glyphFor(const GlyphCodes& codes, char16_t character)
{
    constexpr char16_t bullet = 0x2022;
    auto found = codes.find(character);
    if (found == codes.end())
        found = codes.find(bullet);
    const std::uint16_t glyph = found == codes.end() ? 0 : found->second;
    // Codes of two bytes have the high one first: glyph 0x0112 becomes 01 12.
    return {static_cast<char>(glyph >> 8), static_cast<char>(glyph)};
}

// False when the dictionary of the encoding doesn't settle it.
bool readEncodingDictionary(PDFont font, FontTextEncoding& encoding)
{
    bool isSettled = false;
    const std::int32_t error = tryHost([&] {
        // An error anywhere in here counts as not settled, and the caller goes on to ask for the
        // font's script.
        const CosObj entry = Cos.getDictEntry(PDModel.getFontCosObj(font), "Encoding"_atom);
        if (!IsDict(entry))
            return;
        const CosObj base = Cos.getDictEntry(entry, "BaseEncoding"_atom);
        const Atom name
            = Cos.getObjectType(base) == CosKind::name ? Cos.getNameAtom(base) : Atom::none;
        if (name == "WinAnsiEncoding"_atom) {
            const CosObj differences = Cos.getDictEntry(entry, "Differences"_atom);
            if (IsArray(differences))
                encoding.codeMap = readDifferences(differences, winAnsiCharacters);
            else
                encoding.byteMap = &toWinAnsi;
            isSettled = true;
        } else if (name == "MacRomanEncoding"_atom) {
            encoding.byteMap = &toMacRoman;
            isSettled = true;
        }
    });
    return isSettled && !error;
}

// The codes of a font that names no base encoding. Nothing for one with signs in the place of
// letters.
std::optional<CodeMap> readOverStandardEncoding(PDFont font)
{
    // This stays the plain standard encoding when the font has no differences or the host fails
    // while reading them.
    CodeMap map = standardCharacters;
    tryHost([&] {
        const CosObj entry = Cos.getDictEntry(PDModel.getFontCosObj(font), "Encoding"_atom);
        if (IsDict(entry))
            if (const auto listed = GetDictValueOfType(entry, "Differences"_atom, CosKind::array))
                map = readDifferences(*listed, map);
    });
    // A font whose differences replace the letter a is taken for one with signs, and its map isn't
    // used.
    return std::ranges::count(map, u'a') ? std::optional(map) : std::nullopt;
}

// Empty when the host fails; a bullet for what the encoding lacks.
std::string encodeInHostEncoding(char16_t unit, char16_t low, std::int32_t encoding)
{
    // Room for two units of two bytes each. When low is 0, the character is a single unit and two
    // bytes are converted.
    char units[4];
    putUnit(units, unit);
    putUnit(units + 2, low);
    char codes[8];
    std::int32_t status = 0;
    std::int32_t count = 0;
    const std::int32_t error = tryHost([&] {
        count = CoreTool.convertFromUnicode(
            encoding, units, low ? 4 : 2, codes, sizeof codes, &status);
    });
    if (error || (status != conversionOk && status != conversionLossy))
        return {};
    // For a character that PDFDocEncoding lacks, the host's substitute is dropped in favour of the
    // bullet, which the byte maps then turn into that of the font. In other encodings the host's
    // substitute stays.
    if (status == conversionLossy && encoding == pdfDocHostEncoding)
        return {static_cast<char>(pdfDocBullet)};
    return {codes, static_cast<std::size_t>(count)};
}

void applyByteMap(FormString& text, const ByteMap& map)
{
    // The map is indexed by bytes of PDFDocEncoding, so the text has to be in it first, whatever
    // it was in before.
    text.convertTo(FormString::pdfDocEncoding);
    std::string bytes{text.bytes()};
    // The cast to unsigned matters: a char above 0x7F may be negative and would index outside the
    // map.
    for (char& byte : bytes)
        byte = static_cast<char>(map[static_cast<std::uint8_t>(byte)]);
    text.setBytes(bytes, FormString::uiEncoding);
}

}

const char* GetFontEncodingName(PDFont font)
{
    const char* name = nullptr;
    const std::int32_t error = tryHost([&] {
        const CosObj encoding = Cos.getDictEntry(PDModel.getFontCosObj(font), "Encoding"_atom);
        if (Cos.getObjectType(encoding) == CosKind::name)
            name = Core.getAtomString(Cos.getNameAtom(encoding));
    });
    // An encoding given as a dictionary has no name either, and gives null like a failure.
    return error ? nullptr : name;
}

// Goes from sure signs to guesses: a Unicode CMap, a named encoding, a ToUnicode map read
// backwards, the encoding dictionary and at last the script. Each answer ends the search, so a
// later one can't override it.
FontTextEncoding GetFontTextEncoding(PDFont font)
{
    FontTextEncoding encoding;
    const char* name = GetFontEncodingName(font);
    if (isUnicodeCMap(name)) {
        encoding.kind = FontTextEncoding::unicode;
        return encoding;
    }
    encoding.kind = FontTextEncoding::fontCodes;
    const std::string_view known = name ? name : "";
    if (known == "WinAnsiEncoding")
        encoding.byteMap = &toWinAnsi;
    else if (known == "MacRomanEncoding")
        encoding.byteMap = &toMacRoman;
    else if (known.starts_with("Identity"))
        tryHost([&] {
            encoding.glyphCodes
                = ReadGlyphCodes(Cos.getDictEntry(PDModel.getFontCosObj(font), "ToUnicode"_atom));
        });
    // The dictionary is read last and only when the others gave nothing, because reading it writes
    // to the encoding.
    if (encoding.byteMap || !encoding.glyphCodes.empty() || readEncodingDictionary(font, encoding))
        return encoding;

    const std::int32_t script = CoreTool.getFontScript(font);
    encoding.hostEncoding = CoreTool.scriptToHostEncoding(script);
    // The host encoding that was just set stays for the scripts not named here, such as Japanese.
    // Without a script, the host's own encoding is used.
    if (script == noScript) {
        encoding.hostEncoding = PDModel.getHostEncoding();
    } else if (script == unicodeScript) {
        encoding.kind = FontTextEncoding::unicode;
    } else if (script == romanScript) {
        // Roman fonts go by the index of their encoding. When that is neither of the two known
        // ones, the standard encoding with the font's differences is tried, and PDFDocEncoding is
        // what remains.
        const std::int32_t index = PDModel.getFontEncodingIndex(font);
        if (index == 2)
            encoding.byteMap = &toWinAnsi;
        else if (index == 0)
            encoding.byteMap = &toMacRoman;
        else if (!(encoding.codeMap = readOverStandardEncoding(font)))
            encoding.kind = FontTextEncoding::pdfDocEncoding;
    }
    return encoding;
}

// Adds what CJK characters need to be measured by. A collection not listed here, such as that of
// CNS1, stays `other`, and its characters are then left as they are.
FontTextEncoding InitFontTextEncoding(PDFont font)
{
    FontTextEncoding encoding = GetFontTextEncoding(font);
    encoding.script = CoreTool.getFontScript(font);
    const char* name = GetFontEncodingName(font);
    const Atom collection = PDModel.getFontCIDCollection(font);
    if (collection == "Adobe-Japan1"_atom) {
        encoding.collection = FontTextEncoding::japan1;
    } else if (collection == "Adobe-Korea1"_atom) {
        encoding.collection = FontTextEncoding::korea1;
        encoding.ucs2 = isUnicodeCMap(name);
        // The names must match fully, so KSCms-UHC-HW-H isn't one of these and shows the won sign
        // for a backslash.
        encoding.ksc = name && (name == "KSCms-UHC-H"sv || name == "KSCpc-EUC-H"sv);
    } else if (collection == "Adobe-GB1"_atom) {
        encoding.collection = FontTextEncoding::gb1;
        encoding.ucs2 = isUnicodeCMap(name);
    }
    return encoding;
}

char16_t AdjustCJKChar(const FontTextEncoding& encoding, char16_t unit)
{
    // In these character sets the code of the backslash often shows the currency sign instead. The
    // width must be that of the sign shown: a full-width won is wider than a backslash.
    constexpr char16_t backslash = u'\\', yen = 0x00A5, pound = 0x00A3;
    constexpr char16_t fullwidthPound = 0xFFE1, fullwidthYen = 0xFFE5, fullwidthWon = 0xFFE6;
    switch (encoding.collection) {
    case FontTextEncoding::japan1:
        return unit == backslash ? yen : unit;
    case FontTextEncoding::korea1:
        if (unit == backslash && !encoding.ksc)
            return fullwidthWon;
        if (encoding.ucs2)
            return unit == pound ? fullwidthPound : unit == yen ? fullwidthYen : unit;
        return unit;
    case FontTextEncoding::gb1:
        return encoding.ucs2 && unit == pound ? fullwidthPound : unit;
    case FontTextEncoding::other:
        break;
    }
    return unit;
}

// One kind of evidence decides, tested in the order in which ConvertFormStringForFont does. The
// maps are indexed by single units, so `low` counts for UTF-16 and for the conversions by the
// host.
std::string EncodeCharForFont(const FontTextEncoding& encoding, char16_t unit, char16_t low)
{
    if (encoding.kind == FontTextEncoding::unicode)
        return toBigEndian(low ? std::u16string{unit, low} : std::u16string{unit});
    if (encoding.codeMap)
        return {codeFor(*encoding.codeMap, unit)};
    if (!encoding.glyphCodes.empty())
        return glyphFor(encoding.glyphCodes, unit);
    if (encoding.kind == FontTextEncoding::fontCodes && !encoding.byteMap)
        return encodeInHostEncoding(unit, low, encoding.hostEncoding);
    // PDFDocEncoding has one byte for a character, so the first byte is all the map needs: é is
    // 0xE9 there and 0x8E in MacRoman. An empty result means that the host failed, and stays
    // empty.
    std::string codes = encodeInHostEncoding(unit, low, pdfDocHostEncoding);
    if (encoding.byteMap && !codes.empty())
        codes = {static_cast<char>((*encoding.byteMap)[static_cast<std::uint8_t>(codes[0])])};
    return codes;
}

void ConvertFormStringForFont(FormString& text, PDFont font)
{
    // This is the encoding kept with the measured font, so text is written in the codes by which
    // it is measured.
    const FontTextEncoding& encoding = MeasuredFont::get(font).encoding();
    if (encoding.byteMap) {
        applyByteMap(text, *encoding.byteMap);
    } else if (encoding.codeMap || !encoding.glyphCodes.empty()) {
        std::string codes;
        for (const char16_t unit : text.units())
            codes += EncodeCharForFont(encoding, unit);
        text.setBytes(codes, FormString::uiEncoding);
    } else if (encoding.kind == FontTextEncoding::fontCodes) {
        ConvertToHostEncoding(text, encoding.hostEncoding);
    } else {
        text.convertTo(encoding.kind == FontTextEncoding::unicode ? FormString::utf16
                                                                  : FormString::pdfDocEncoding);
    }
}

void ConvertToHostEncoding(FormString& text, std::int32_t encoding)
{
    // From here on the text is UTF-16, and it stays so when the conversion below fails.
    text.convertTo(FormString::utf16);
    const std::string units = toBigEndian(text.units());
    const auto length = static_cast<std::int32_t>(units.size());
    std::int32_t status = 0;
    // The first call has no buffer and just returns the size; the second fills a string of that
    // size. The status that counts is that of the second call.
    const std::int32_t size
        = CoreTool.convertFromUnicode(encoding, units.data(), length, nullptr, 0, &status);
    std::string codes(static_cast<std::size_t>(size), '\0');
    CoreTool.convertFromUnicode(encoding, units.data(), length, codes.data(), size, &status);
    if (status == conversionOk || status == conversionLossy)
        text.setBytes(codes, FormString::uiEncoding);
}
