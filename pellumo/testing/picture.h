#pragma once

#include "pellumo/api/types.h"

#include <png.h>

#include <initializer_list>
#include <string>
#include <vector>

namespace pellumo {

// The pixels of a PNG file.
struct Picture {
    explicit Picture(const std::string& file)
    {
        png_image picture{.version = PNG_IMAGE_VERSION};
        png_image_begin_read_from_memory(&picture, file.data(), file.size());
        picture.format = PNG_FORMAT_RGB;
        width = picture.width;
        height = picture.height;
        pixels.resize(PNG_IMAGE_SIZE(picture));
        png_image_finish_read(&picture, nullptr, pixels.data(), 0, nullptr);
    }

    // "f00" is red.
    std::string colorsAt(std::initializer_list<DevicePoint> points) const
    {
        std::string colors;
        for (const auto [x, y] : points) {
            const std::size_t first
                = (static_cast<std::size_t>(y) * width + static_cast<std::size_t>(x)) * 3;
            for (std::size_t part = first; part < first + 3; ++part)
                colors += "0123456789abcdef"[(pixels.at(part) + 8) / 17];
            colors += ' ';
        }
        return colors;
    }

    std::size_t width = 0, height = 0;
    std::vector<unsigned char> pixels;
};

}
