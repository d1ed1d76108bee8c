#pragma once

#include <cstdint>
#include <string>

struct FT_FaceRec_;

namespace pellumo::fonts {

// As the name table of OpenType numbers them.
enum FontNameID : std::uint16_t {
    copyrightName = 0,
    menuFamilyName = 1,
    fullFontName = 4,
    trademarkName = 7,
    licenseName = 13,
    wholeFamilyName = 16,
};

// In UTF-8, and in English if the font has it so; empty when it has no such name.
std::string readFontName(FT_FaceRec_* face, std::uint16_t id);

}
