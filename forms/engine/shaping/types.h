#pragma once

#include "pellumo/api/opentype_layout.h"

#include <cstdint>

namespace shaping {

// Names features, scripts and languages of OpenType, and attributes and messages of our own.
using Tag = OpenTypeTag;

using GlyphID = std::uint32_t;
inline constexpr GlyphID noGlyph = 0xFFFFFFFF;

// Handles, which mean something only to the client control and the font access.
using Style = const struct StyleRecord*;
using FontID = const struct FontRecord*;
using FontInstance = const struct FontInstanceRecord*;
using CMap = const struct CMapRecord*;
using Encoding = const struct EncodingRecord*;
using FontList = const struct FontListRecord*;
using FontListItem = const struct FontListItemRecord*;

// The writing systems that are named in the code. Other numbers below 90 occur too.
enum class ScriptCode : std::int16_t {
    root = -2,
    unknown = -1,
    roman = 0,
    japanese,
    traditionalChinese,
    korean,
    arabic,
    hebrew,
    greek,
    cyrillic,
    devanagari = 9,
    gurmukhi,
    gujarati,
    oriya,
    bengali,
    tamil,
    telugu,
    kannada,
    malayalam,
    sinhala,
    burmese,
    khmer,
    thai,
    lao,
    georgian,
    armenian,
    simplifiedChinese,
    tibetan,
    mongolian,
    ethiopic,
    syriac = 86,
    thaana,
    yi,
    cherokee,
};

// The language in the low byte, its variant in the high one.
using LanguageCode = std::uint16_t;

// 1 is European, 2 to 4 Arabic-Indic, and up to 18 follow the digits of Asian scripts.
using DigitSet = std::int32_t;

enum class Result {
    success = 0,
    noGlyph = 3,
    noFont = 4,
    outOfRange = 5,
    notDone = 6, // of a probe: the font lacks the feature
    outputTooSmall = 9,
    noSuchData = 11,
    badIndex = 13,
    textTooLong = 22,
    badCount = 23,
    failure = 100,
};

// The y axis grows downwards, so yMin is the upper edge.
struct GlyphBox {
    float xMin = 0, yMin = 0, xMax = 0, yMax = 0;
};

// In ems; the top is the negative ascender.
struct FontMetrics {
    float top = 0, bottom = 0, gap = 0;
};

struct PointSize {
    float x = 0, y = 0;

    bool operator==(const PointSize&) const = default;
};

struct Offset {
    float x = 0, y = 0;
};

inline constexpr char32_t zeroWidthSpace = 0x200B;
inline constexpr char32_t zeroWidthNonJoiner = 0x200C;
inline constexpr char32_t zeroWidthJoiner = 0x200D;
inline constexpr char32_t tatweel = 0x0640;

// Both ends belong to it.
struct CodeRange {
    char32_t first;
    char32_t last = first;

    constexpr bool holds(char32_t code) const { return code >= first && code <= last; }
};

template <class Ranges> constexpr bool isInRanges(char32_t code, const Ranges& ranges)
{
    for (const CodeRange& range : ranges) {
        if (range.holds(code))
            return true;
    }
    return false;
}

}
