#pragma once

#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/installed_fonts.h"

#include <array>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace pellumo::fonts {

// The encoding of a simple font: a named one, with other glyphs for some codes.
struct SimpleEncoding {
    BaseEncoding base = BaseEncoding::winAnsi;
    std::array<std::string, 256> differences; // empty where a code stays as it is

    std::string_view glyph(std::uint8_t code) const;
    char32_t character(std::uint8_t code) const; // 0 when the code has none
};

// Dictionaries of fonts that are installed, without the program.

// One byte a character. A symbol font keeps its own encoding.
CosObj newSimpleFont(CosDoc document, const InstalledFont& font, const SimpleEncoding& encoding);
// Two or more bytes a character, by a Unicode CMap of the font's character collection.
CosObj newCollectionFont(CosDoc document, const InstalledFont& font, std::string_view cmap);
// Two bytes a glyph, which are its number in the font. It has no widths yet.
CosObj newGlyphFont(CosDoc document, const InstalledFont& font, std::string_view cmap);

// Which text the glyphs of a font stand for.
using GlyphTexts = std::map<std::uint16_t, std::u32string>;

// In thousandths of the em.
std::map<std::uint16_t, std::int32_t> widthsOfGlyphs(
    const InstalledFont& font, const std::set<std::uint16_t>& glyphs);
// All glyphs by which the font shows characters, each with the first of them.
GlyphTexts textsOfGlyphs(const InstalledFont& font);
// Gives a glyph font the widths of these glyphs, and their text for programs that look for it.
void describeGlyphs(CosObj fontDictionary, const InstalledFont& font, const GlyphTexts& texts);

// Makes a font whose codes are UTF-16 one of these characters alone. The result is their glyphs.
std::set<std::uint32_t> describeCharacters(
    CosObj fontDictionary, const InstalledFont& font, const std::set<char32_t>& characters);

// The data of a ToUnicode entry for a Type 3 font, by the names of its glyphs.
std::string textMapOfType3(CosObj fontDictionary);
// The characters of its codes, as far as its glyphs' names tell; 0 for the others.
std::array<char32_t, 256> charactersOfType3(CosObj fontDictionary);

// Puts the program where the descriptor of the font has it. It is made when somebody reads it.
void putProgram(CosObj fontDictionary, std::function<std::string()> makeProgram, bool isTrueType);

}
