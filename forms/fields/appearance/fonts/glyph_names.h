#pragma once

#include <string_view>

// The character that a glyph of this name shows, by the names that fonts commonly use and by the
// form "uni20AC"; 0 for any other.
char16_t GlyphCharacter(std::string_view name);
