#pragma once

#include "pellumo/api/font_engine_handles.h"
#include "pellumo/api/opentype_layout.h"

#include <cstddef>
#include <cstdint>

// Tipoxa, the host's font engine. CoreTool.getFrameworkProc finds each interface under its `name`.
//
// Whoever gets a handle from a routine that makes or finds one releases it; null means that there
// is no such thing. Handles from routines named Get, and all texts, are lent by the object that was
// asked. Texts are UTF-8 and never null. What fails throws NEF_T_NMT::CNEFError.

inline constexpr char tpxComponent[] = "Tpx";

// The ids of the engine's errors, by their subject: a TpxFont, or the text of a name.
enum class TpxErrorID : std::int32_t { font, cmap, encoding, other };

// The name that the engine's font for ZapfDingbats bears.
inline constexpr char tpxPiFontName[] = "ZorvikPiStd";

// In place of a writing script or platform: none, or any.
inline constexpr std::int32_t tpxNone = 0x40000000;

using TpxGlyphID = std::uint32_t;

enum class TpxTechnology : std::uint32_t { type1 = 0, trueType = 1, cid = 2, atc = 4 };

enum class TpxFontType : std::uint32_t {
    type1 = 0,
    trueType = 1,
    bareCFF = 2,
    bareCID = 3,
    openTypeTrueType = 5, // with layout tables
    openTypeCFF = 6,
    openTypeCID = 7,
};

enum TpxStyle : std::uint32_t { tpxItalic = 1, tpxBold = 2 };

// What a font's licence allows to whoever gets it in a document.
enum TpxPermission : std::uint32_t { tpxMayPrint = 4, tpxMayEdit = 8 };

enum class TpxPredefinedEncoding : std::int32_t {
    none = 0,
    builtIn = 1, // the font's own codes, a byte each
    ucs2 = 8,
    utf16 = 12, // big-endian
    utf16LittleEndian = 13,
};

// A character set that a font has the letters of.
struct TpxCodePage {
    enum Support : std::uint32_t { whole = 1, partial = 2, symbolic = 4 };

    std::int32_t codePage = 0; // 1252, or one of the negative numbers from -10000 on
    std::int32_t script = tpxNone;
    std::uint32_t support = 0;
};

struct TpxcmapInfo {
    std::uint16_t platform = 0;
    std::uint16_t encoding = 0;
    std::uint16_t format = 0;
    std::uint32_t language = 0;
};

// In ems, growing downwards: the ascender is negative.
struct TpxHorizontalMetrics {
    double ascender = 0, descender = 0, lineGap = 0;
};

struct TpxBox {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

struct TpxMatrix {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
};

struct TpxRunGlyph {
    TpxGlyphID glyph = 0;
    float x = 0, y = 0;
};

enum class TpxDirection : std::int32_t { horizontal, vertical };

enum TpxMappingFlags : std::uint32_t {
    tpxWithVariations = 2, // a character takes the selector after it, if the font has the two
};

struct TpxBaseInterface {
    static constexpr char name[] = "TpxBaseInterface";

    void (*AddRef)(TpxObject object);
    void (*Release)(TpxObject object);
};

// Style, technology and the names but that of the style are known without opening the font's file.
struct TpxFontDictInterface {
    static constexpr char name[] = "TpxFontDictInterface";

    const char* (*GetFontName)(TpxFont font); // PostScript
    const char* (*GetFamilyName)(TpxFont font, std::int32_t platform);
    const char* (*GetFullName)(TpxFont font, std::int32_t platform);
    const char* (*GetStyleName)(TpxFont font); // such as "Bold Italic"
    // The name of the family of at most four styles that the font belongs to.
    const char* (*GetPlatformMenuName)(TpxFont font, std::int32_t platform, std::int32_t script);
    const char* (*GetCopyrightString)(TpxFont font);
    const char* (*GetTrademarkString)(TpxFont font);
    const char* (*GetLicenseDescription)(TpxFont font);
    std::uint32_t (*GetStyle)(TpxFont font); // of TpxStyle
    std::uint32_t (*GetSyntheticStyle)(TpxFont font); // what the engine adds to it
    std::int32_t (*GetWeight)(TpxFont font); // 100 to 900
    TpxTechnology (*GetFontTechnology)(TpxFont font);
    TpxFontType (*GetFontType)(TpxFont font);
    bool (*IsCFF)(TpxFont font);
    bool (*WasEmbedded)(TpxFont font);
    std::uint32_t (*GetPermissions)(TpxFont font); // of TpxPermission

    // The first is the font's native one, the last the one to drive it in. A font of symbols, or of
    // a script without a code page, has none.
    std::size_t (*GetNumCodePages)(TpxFont font);
    TpxCodePage (*GetNthCodePage)(TpxFont font, std::size_t index);
    std::int32_t (*GetWritingScript)(TpxFont font);
    const char* (*GetUnicodeCMapNameAsATCComponent)(TpxFont font); // empty but for CJK fonts
    std::size_t (*GetNumAvailablecmaps)(TpxFont font);
    TpxcmapInfo (*GetNthAvailablecmap)(TpxFont font, std::size_t index);
    // Visits the selectors that the font knows behind the character, in ascending order.
    void (*EnumerateVariationSelectors)(TpxFont font, char32_t character,
        void (*visit)(char32_t selector, void* clientData), void* clientData);

    std::uint32_t (*GetNumGlyphs)(TpxFont font);
    TpxGlyphID (*GetNotdefGlyphID)(TpxFont font);
    TpxHorizontalMetrics (*GetHorizontalMetrics)(TpxFont font);
    TpxBox (*GetFontBBox)(TpxFont font); // left, bottom, right, top in thousandths of the em
    bool (*HasFeature)(TpxFont font, OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language);
};

struct TpxEncodingInterface {
    static constexpr char name[] = "TpxEncodingInterface";

    TpxEncoding (*NewFromPreDefEncoding)(TpxPredefinedEncoding which);
    TpxEncoding (*NewFromCodePage)(std::int32_t codePage);
    TpxEncoding (*NewFromCMapNumber)(std::int32_t number); // 13 is Unicode, 3 single bytes
    TpxEncoding (*NewFromTpxCMap)(TpxCMap cmap);
    // The codes of one subtable of a font's cmap, a byte each. -1 is any format or language.
    TpxEncoding (*NewFromcmap)(
        std::int32_t platform, std::int32_t encoding, std::int32_t format, std::int32_t language);
    TpxPredefinedEncoding (*GetWhichPreDefined)(TpxEncoding encoding);
    std::int32_t (*GetCodePage)(TpxEncoding encoding); // 0 when it is none
};

// A font at a size, whose text comes in one encoding. Nothing is hinted or rounded.
struct TpxFontInstanceInterface {
    static constexpr char name[] = "TpxFontInstanceInterface";

    TpxInstance (*NewFontInstance)(
        TpxFont font, const TpxMatrix* matrix, TpxDirection direction, TpxEncoding encoding);
    TpxFont (*GetFont)(TpxInstance instance);
    TpxEncoding (*GetEncoding)(TpxInstance instance);
    // The glyph of the first character. The missing glyph when the font lacks it, and for no bytes.
    TpxGlyphID (*GetGlyphID)(TpxInstance instance, const char* bytes, std::size_t size,
        std::size_t* consumed, std::uint32_t flags);
    std::size_t (*GetNumGlyphIDs)(TpxInstance instance, const char* bytes, std::size_t size);
    // The run has room for as many as GetNumGlyphIDs says. Its positions are left alone.
    void (*GetGlyphIDs)(
        TpxInstance instance, const char* bytes, std::size_t size, TpxRunGlyph* run);
    float (*GetWidth)(TpxInstance instance, TpxGlyphID glyph); // the advance, in its direction
    TpxBox (*GetBBox)(TpxInstance instance, TpxGlyphID glyph); // growing downwards
    // To one glyph by itself; true when it became another.
    bool (*ApplyFeatures)(TpxInstance instance, TpxGlyphID* glyph, const OpenTypeTag* features,
        std::size_t count, OpenTypeTag language);
};

enum class TpxConversion { done, noRoom, impossible };

struct TpxTranslatorInterface {
    static constexpr char name[] = "TpxTranslatorInterface";

    // For text in the encoding. With a font, for the characters that it has.
    TpxTranslator (*NewTranslator)(TpxEncoding encoding, TpxFont font);
    // Into the target. False when the text is malformed, can't be said there or has no room; the
    // room becomes the number of bytes written.
    bool (*TranslateEncoding)(TpxTranslator translator, TpxEncoding target, const char* bytes,
        std::size_t size, char* output, std::size_t* room, std::uint32_t flags);
    // Converts bytes, of which what comes before any trouble is kept. The size becomes the number
    // of bytes read.
    TpxConversion (*ConvertText)(TpxEncoding source, const char* bytes, std::size_t* size,
        TpxEncoding target, char* output, std::size_t* room);
};

// The installed fonts and the standard fonts of PDF. A look-up finds that very font or none.
struct TpxFontSetInterface {
    static constexpr char name[] = "TpxFontSetInterface";

    TpxFontSet (*GetDefaultFontSet)();
    TpxCMap (*FindCMap)(TpxFontSet set, const char* name);
    TpxFont (*FindFont)(TpxFontSet set, const char* postScriptName, TpxTechnology technology);
    // By menu name, in any letter case. The weight is 400, 700, or 0 for either.
    TpxFont (*FindFamilyFont)(TpxFontSet set, const char* family, std::int32_t weight, bool italic);
    TpxFont (*FindScriptFont)(TpxFontSet set, std::int32_t script); // also for tpxNone
    // The font that the system prefers of those with an outline for it.
    TpxFont (*FindCharacterFont)(TpxFontSet set, char32_t character);
    std::size_t (*GetNumFonts)(TpxFontSet set);
    TpxFont (*GetNthFont)(TpxFontSet set, std::size_t index); // null beyond the last
};

// Glyphs at their places, ready to be drawn.
struct TpxTextContents {
    TpxFont font = nullptr;
    TpxMatrix matrix;
    const TpxRunGlyph* glyphs = nullptr;
    std::size_t count = 0;
    TpxEncoding encoding = nullptr;
    bool isVertical = false;
};

struct TpxNewTextInterface {
    static constexpr char name[] = "TpxNewTextInterface";

    TpxText (*NewText)(const TpxTextContents* contents); // keeps its own copy
    const TpxTextContents* (*GetContents)(TpxText text);
};
