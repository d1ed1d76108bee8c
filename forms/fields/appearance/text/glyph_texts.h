#pragma once

#include "forms/engine/fonts/font_instance.h"

#include <span>
#include <string>
#include <string_view>

// What glyphs say that stand for other characters than their own, as those of ligatures.

inline constexpr char32_t missingCharacter = 0x2022; // a bullet, for what no font has

// Joiners, marks of direction and the like.
bool IsInvisibleCharacter(char32_t character);
bool RunsRightToLeft(std::u32string_view text);

// Characters that the font shows by these glyphs. The cluster is the text that they stand for; a
// glyph that has nothing to do with it becomes a bullet.
std::u32string ReadGlyphs(
    const xqFontInstance& font, std::span<const std::uint32_t> glyphs, std::u32string_view cluster);

// The character that Unicode has for lam with an alef, and nothing for other letters. Readers
// disagree on the order of several letters in one glyph that run from right to left.
std::u32string FindLigature(std::u32string_view letters);

// A text string for an ActualText entry around the glyphs of a text.
std::string WriteActualText(std::u32string_view text);
