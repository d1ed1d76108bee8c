/*
 * Numbers the ways in which a form can behave like older ones, and turns each number into a bit,
 * so that a whole set fits one 64-bit integer. The numbers run from 0 to 49 without a gap. They
 * don't follow the versions in the names: v29TraversalOrder is 20, behind v30Scripting with 19.
 */
#pragma once

#include <cstdint>

// In what a form behaves as those of older versions did. A flag's number is its bit in a set.
enum class XFACompatibilityFlag : std::uint8_t {
    legacyPositioning = 0,
    legacyEventModel = 1,
    legacyPlusPrint = 2,
    legacyXFAPermissions = 3,
    legacyCalcOverride = 4,
    legacyRendering = 5,
    v26HiddenPositioned = 6,
    v27MultiRecordContextCache = 7,
    v27Layout = 8,
    v27Scripting = 9,
    v27EventModel = 10,
    v27TraversalOrder = 11,
    v27XHTMLVersionProcessing = 12,
    v27Accessibility = 13,
    v28Layout = 14,
    v28Scripting = 15,
    v29Layout = 16,
    v29Scripting = 17,
    v30Layout = 18,
    v30Scripting = 19,
    v29TraversalOrder = 20,
    patchB02518 = 21,
    v29FieldPresence = 22,
    patchW2393121 = 23,
    patchW2447677 = 24,
    v32Scripting = 25,
    v31Layout = 26,
    v32Layout = 27,
    v32Rendering = 28,
    legacyLeadingSpacing = 29,
    hyphenationTextOverflow = 30,
    v32Canonicalization = 31,
    patchW2757988 = 32,
    v34Scripting = 33,
    v34Rendering = 34,
    v34Layout = 35,
    patchW2693910 = 36,
    patchW2853065 = 37,
    firstLineSpacingAdjust = 38,
    annotsBorderAdjust = 39,
    overflowTargetAlternate = 40,
    patchW3063202 = 41,
    v35Scripting = 42,
    v35Layout = 43,
    patchW3191525 = 44,
    displayLangAndTabOrder = 45,
    displayDocTitle = 46,
    tiledTiffImageSupport = 47,
    barcodeDataNormalization = 48,
    patchW3606164 = 49,
};

using XFACompatibilityFlags = std::uint64_t;

constexpr XFACompatibilityFlags bitOf(XFACompatibilityFlag flag)
{
    // The 1 is widened before the shift, since a 32-bit integer has no bit 32: patchW2757988 gives
    // 0x100000000. A flag's number must stay below 64.
    return XFACompatibilityFlags{1} << static_cast<unsigned>(flag);
}
