#pragma once

#include "forms/fields/appearance/fonts/glyph_codes.h"
#include "forms/util/strings/form_string.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>

// How Unicode text becomes the codes of a font.
struct FontTextEncoding {
    enum Kind : std::uint32_t {
        fontCodes = 0, // by one of the maps, or else in the host encoding
        pdfDocEncoding = 1,
        unicode = 2, // UTF-16BE
    };
    enum Collection : std::uint32_t { japan1 = 0, korea1 = 1, gb1 = 2, other = 3 };
    using ByteMap = std::array<std::uint8_t, 256>; // from PDFDocEncoding to the font's codes
    using CodeMap = std::array<char16_t, 256>; // the character of each code

    Kind kind = pdfDocEncoding;
    const ByteMap* byteMap = nullptr;
    std::optional<CodeMap> codeMap;
    GlyphCodes glyphCodes; // of a font whose two-byte codes are its glyphs
    std::int32_t hostEncoding = 0;

    std::int32_t script = -1; // -1 none, 0 Roman, 1 Japanese, 32 Unicode; others as text encodings
    Collection collection = other;
    bool ucs2 = false; // with a Unicode CMap, for Korea1 and GB1
    bool ksc = false; // with one of the older Korean CMaps
};

// Without what stands after the host encoding, which InitFontTextEncoding adds.
FontTextEncoding GetFontTextEncoding(PDFont font);
FontTextEncoding InitFontTextEncoding(PDFont font);
const char* GetFontEncodingName(PDFont font); // null when the encoding has no name

// The character whose glyph the font shows for this one, and by which it is measured.
char16_t AdjustCJKChar(const FontTextEncoding& encoding, char16_t unit);
// The codes of one character, of which `low` is the second half when it takes two units. A bullet
// when the font has none for it; empty when the host fails.
std::string EncodeCharForFont(const FontTextEncoding& encoding, char16_t unit, char16_t low = 0);

// The text in the codes of the font, each unknown character as a bullet. UTF-16 for fonts that are
// encoded so.
void ConvertFormStringForFont(FormString& text, PDFont font);
// The text as bytes of the host encoding; it stays UTF-16 when the host doesn't know that.
void ConvertToHostEncoding(FormString& text, std::int32_t encoding);
