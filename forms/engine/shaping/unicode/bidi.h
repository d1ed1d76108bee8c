#pragma once

#include "forms/engine/shaping/unicode/char_properties.h"

#include <span>

// The bidirectional algorithm, without isolates and bracket pairs.
namespace shaping {

enum BidiOption : unsigned {
    bidiRightToLeft = 1,
    // These three are for the standard variants alone.
    bidiDirectionFromText = 2,
    bidiArabicNumbersAfterSeparator = 4, // only changes the class reported, not the level
    bidiWhitespaceOnly = 8, // on levels that are resolved
};

// 1 and 5 are the standard. The others keep older habits with signs beside numbers, and all but 2
// look at languages.
using BidiVariant = unsigned;
inline constexpr BidiVariant standardBidiVariant = 5;

// All spans are of one length, but for `languages`, which may be empty. A variant above 5 resolves
// the explicit embeddings alone.
void ResolveBidiLevels(unsigned options, std::span<const BidiClass> classes,
    std::span<std::uint8_t> levels, std::span<BidiClass> resolved,
    std::span<const LanguageCode> languages, BidiVariant variant);

bool StartsRightToLeft(std::span<const BidiClass> classes);

// Which element is the first from the left, which the second, and so on.
std::vector<int> VisualOrderFromLevels(std::span<const std::uint8_t> levels);

}
