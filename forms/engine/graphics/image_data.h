#pragma once

#include "forms/engine/base/xq_string.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// A decoded image. Its rows follow each other from top to bottom, each bytesPerRow long.
class xqGfxImageData {
public:
    enum class ColourModel { none, bilevel, gray, rgb, indexed, grayWithAlpha, rgbWithAlpha };
    ColourModel colourModel = ColourModel::none;
    std::int32_t width = 0;
    std::int32_t rows = 0;
    std::int32_t bytesPerRow = 0;
    std::int32_t bitsPerComponent = 0;
    std::vector<std::uint8_t> pixels;
    bool zeroIsBlack = true; // of bilevel and gray images

    std::vector<std::array<std::uint8_t, 3>> palette; // red, green and blue, at most 256
    std::vector<std::uint8_t> alpha; // one byte a pixel, or none
    std::int32_t transparentIndex = -1; // the colour that is not painted; -1 for none

    // "JPEG", "JPEG/JFIF", "JPEG/ZORVIK" or "EXIF", "PNG" and others
    xqString formatName;
    std::string raw; // the file, of formats that others can decode as well

    // Takes the alpha channel out of the pixels; false when there is none.
    bool separateAlpha();
    // False when it was so already.
    bool convertZeroIsBlack(bool wanted);
};
