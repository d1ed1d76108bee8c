#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace pellumo::fonts {

// The encodings of simple fonts that have names or belong to a font.
enum class BaseEncoding { standard, macRoman, winAnsi, pdfDoc, symbol, zapfDingbats };

// Empty for a code without a glyph.
std::string_view glyphName(BaseEncoding encoding, std::uint8_t code);

// The character that a glyph of this name shows, by the names that fonts commonly use and by the
// form uniXXXX. 0 for any other name.
char32_t glyphCharacter(std::string_view name);
// The shortest name for a character, by which most fonts have it; empty for 0.
std::string glyphNameOf(char32_t character);

// The character of a code; 0 when it has none.
char32_t decode(BaseEncoding encoding, std::uint8_t code);
// And back.
std::uint8_t encode(BaseEncoding encoding, char32_t character);

}
