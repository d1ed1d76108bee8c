#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/engine/fonts/font_engine.h"

#include <cstdint>
#include <span>
#include <vector>

enum class FontEncodingId : std::uint32_t {
    latin1 = 0,
    latin2 = 1,
    cyrillic = 2,
    arabic = 3,
    greek = 4,
    hebrew = 5,
    turkish = 6,
    thai = 7,
    vietnamese = 8,
    shiftJIS = 9,
    secondShiftJIS = 10,
    jis2004 = 11,
    ksc5601 = 12,
    big5 = 13,
    hkscsBig5 = 14,
    gbk = 15,
    fontSpecific = 16,
    utf8 = 17, // has no row
    utf16 = 18,
    ucs2 = 19, // has no row
    identity = 20,
    macRoman = 21,
    unknown = 22, // or any
};

// Writing scripts, by the codes that fonts list them under.
namespace ScriptCode {
enum : std::int32_t {
    roman = 0,
    japanese = 1,
    traditionalChinese = 2,
    korean = 3,
    arabic = 4,
    hebrew = 5,
    greek = 6,
    cyrillic = 7,
    devanagari = 9,
    thai = 21,
    simplifiedChinese = 25,
    centralEuropean = 29,
    vietnamese = 30,
    none = tpxNone,
};
}

// An encoding in which a font can be driven. Rows live as long as the process.
struct xqFontEncoding {
    FontEncodingId id;
    std::int32_t codePage; // of the font engine; 1 to 13 are its predefined encodings
    std::int32_t scriptCode;
    xqString name;
    xqString cmapName; // or the name of the base encoding
    xqString codeSetName; // of the locales that choose it
    xqString collection; // of CIDs
    const xqCharConverter* converter; // may be null
    bool notListed; // no service offers it
};

std::span<const xqFontEncoding> GetFontEncodingTable();

// The first such row, or null.
const xqFontEncoding* FindFontEncodingById(FontEncodingId id);
const xqFontEncoding* FindFontEncodingByCodePage(std::int32_t codePage);
// The font, if any, chooses between the Japanese rows.
const xqFontEncoding* FindFontEncodingByScript(std::int32_t scriptCode, TpxFont font = nullptr);
const xqFontEncoding* FindFontEncodingByCodeSet(std::string_view codeSetName); // in any case
const xqFontEncoding* GetJapaneseFontEncoding(TpxFont font);

inline FontEncodingId GetFontEncodingId(const xqFontEncoding* encoding)
{
    return encoding ? encoding->id : FontEncodingId::unknown;
}
bool IsCJKFontEncoding(FontEncodingId id);

TpxRef<TpxEncoding> NewTpxEncodingForFontEncoding(const xqFontEncoding& encoding);

std::vector<TpxCodePage> GetFontCodePages(TpxFont font);
FontEncodingId GetFontNativeEncodingId(TpxFont font);
// Whether it is the host's font of pictographs, or a subset of it.
bool IsPiFont(TpxFont font);
// False for no font.
bool hostFontPermits(TpxFont font, bool printing, bool editing);

enum FontSupportOptions : std::uint32_t {
    onlyNativeCJK = 1,
    unicodeNeedsPrinting = 2, // by the font's licence
    unicodeNeedsEditing = 4,
    noFontSpecificForSfnt = 8,
};
bool FontSupportsEncoding(TpxFont font, const xqFontEncoding* encoding, std::uint32_t options);

// The codes that an encoding has.
struct xqEncodingCodeSpace {
    struct Range {
        std::uint32_t byteLength, low, high;
    };

    FontEncodingId id;
    std::span<const Range> ranges;
};
const xqEncodingCodeSpace* FindEncodingCodeSpace(FontEncodingId id);
