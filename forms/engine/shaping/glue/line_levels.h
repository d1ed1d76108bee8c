#pragma once

#include "forms/engine/shaping/unicode/bidi.h"

class xqTextDispLineBase;

// The bidirectional levels of a line, one for each of its characters.
namespace shaping {

// Two brackets that are further apart don't count as a pair.
inline constexpr std::size_t longestBracketPair = 500;

// The levels of a line that stands alone. Runs against its direction are resolved by themselves,
// two levels deeper.
void ResolveLineLevels(const xqTextDispLineBase& line, std::span<std::uint8_t> levels);

// The levels of a line cut from a resolved paragraph: tabs, and white space before them and at the
// end, get the paragraph's level.
void MarkParagraphLevels(const xqTextDispLineBase& line, std::span<std::uint8_t> levels);

}
