#pragma once

// The bits of a stream's xqTextLegacy that lines go by.
namespace LineLegacy {
inline constexpr int shapingKnowsWidth = 5; // it justifies a line at once, to the frame's width
inline constexpr int lastLineDropsLeading = 8; // even from a prescribed height
inline constexpr int noLeaders = 9;
inline constexpr int oldestLayout = 12; // coarse metrics and advances
inline constexpr int current = 15;
inline constexpr int unicodeFontsAsText = 17;
inline constexpr int caretOfFontHeight = 18;
}
