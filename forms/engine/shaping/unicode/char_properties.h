#pragma once

#include "forms/engine/shaping/types.h"

#include <array>
#include <cstddef>
#include <string>
#include <vector>

// What shaping knows of characters, at ICU's version of Unicode. Any number may be asked about: one
// that is no character is Roman and left to right.
namespace shaping {

enum class BidiClass : std::uint16_t {
    L = 1,
    LRE,
    LRO,
    R,
    AL,
    RLE,
    RLO,
    PDF,
    EN,
    ES,
    ET,
    AN,
    CS,
    NSM,
    BN,
    B,
    S,
    WS,
    ON,
    // Characters whose class has changed over the years. No look-up gives these.
    plusOrMinus = 22,
    solidus,
    softHyphen,
    noBreakSeparator,
};

// The selectors of GetCharProperty.
enum class CharProperty : std::uint16_t {
    recordNumber,
    bidiClass,
    legacyBidiClass,
    decompositionType,
    directDecomposition,
    uppercase,
    lowercase,
    titlecase,
    mirror,
    positionalForms,
    glyphClass,
    script,
    decompositions,
    clusterClass,
};

enum class DecompositionType : std::uint16_t {
    none,
    canonical,
    font,
    noBreak,
    initial,
    medial,
    final,
    isolated,
    circle,
    super,
    sub,
    vertical,
    wide,
    narrow,
    small,
    square,
    fraction,
    compat,
};

enum class ClusterClass : std::uint16_t {
    other,
    carriageReturn,
    lineFeed,
    control,
    extend,
    prependedVowel,
    spacingMark,
    leadingJamo,
    vowelJamo,
    trailingJamo,
    syllableLV,
    syllableLVT,
    independentVowel = 15,
    consonant,
    nukta,
    virama,
    dependentVowel = 21,
    vowelModifier,
    toneMark,
    lengthMark,
};

// 0 for a form that the letter hasn't.
struct PositionalForms {
    char32_t isolated = 0, final = 0, initial = 0, medial = 0;
};

BidiClass GetBidiClass(char32_t code, CharProperty which = CharProperty::bidiClass);
inline bool IsNonSpacingMark(char32_t code)
{
    return code >= 0x300 && GetBidiClass(code) == BidiClass::NSM;
}
// A mark, a ligature if it decomposes into several characters, or else a base.
TpxGlyphClassValue GetCharGlyphClass(char32_t code);
// Unknown for what several scripts share.
ScriptCode GetCharScript(char32_t code);
ClusterClass GetClusterClass(char32_t code);
DecompositionType GetDecompositionType(char32_t code);
// The direct one, and then the full one where that differs.
std::vector<std::u32string> GetDecompositions(char32_t code);
// Upper, lower or title case. Empty when the character stays as it is.
std::u32string GetCaseMapping(char32_t code, CharProperty which);
char32_t GetMirrorChar(char32_t code); // 0 without
PositionalForms GetPositionalForms(char32_t code);

enum PropertyResult { propertyWritten = 0, propertyNeedsRoom = 1, propertyBadCall = 3 };
inline constexpr unsigned propertyAsUTF16 = 0x100;

// All of the above by number, into the caller's bytes. Classes and codes have 16 bits, the glyph
// class
// 32. Characters have 32 bits, or 16 with propertyAsUTF16, and end with a 0 that `size` doesn't
// count; decompositions are parted by a 1.
PropertyResult GetCharProperty(char32_t code, unsigned selector, void* buffer, std::size_t& size);

}
