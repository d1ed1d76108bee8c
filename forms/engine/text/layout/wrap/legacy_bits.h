#pragma once

#include "forms/engine/text/legacy.h"

// What wrapping does differently for old forms, by the bit of their legacy word.
namespace WrapLegacy {

inline constexpr int tabsFromTextStart = 5; // not from the frame's edge
inline constexpr int noPagination = 9; // nor hyphens or leaders
inline constexpr int strictLineEnd = 12; // nothing hangs over, and a tab without a stop ends a line
inline constexpr int lastSpacingHangs = 16;
inline constexpr int noTabCarry = 19;

// Hyphenation forgets the tabs before a word, and leaves the objects behind it where they were.
inline bool hyphenatesCarelessly(const xqTextLegacy& legacy)
{
    return legacy.has(4) && !legacy.has(14);
}

}
