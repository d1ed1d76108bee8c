#pragma once

#include "pellumo/fonts/installed_fonts.h"

#include <cstdint>
#include <set>
#include <string>

namespace pellumo::fonts {

// What stays of a font file when it is embedded. All of it, when nothing is named here.
struct KeptGlyphs {
    std::set<char32_t> characters;
    std::set<std::uint32_t> glyphs; // all keep their numbers
};

// A TrueType file, or the bare CFF program of a font that has one. Empty when it can't be read.
std::string fontProgram(const InstalledFont& font, const KeptGlyphs& kept);

}
