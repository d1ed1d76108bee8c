#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <unordered_map>

// By which codes of a font with two-byte codes characters are shown, as its ToUnicode map tells. Of
// several codes the first one counts. Empty for what is no such map.
using GlyphCodes = std::unordered_map<char16_t, std::uint16_t>;
GlyphCodes ReadGlyphCodes(CosObj toUnicode);
