/*
 * Decodes a PNG held in memory to RGB bytes, so that tests can name the colours at some points or
 * compare two renderings. The pixels lie row by row without padding, three bytes each, so pixel
 * (x, y) starts at (y * width + x) * 3; all methods rely on this.
 */
#pragma once

#include "pellumo/api/types.h"

#include <png.h>

#include <algorithm>
#include <cstdlib>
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
        // The format must be set before PNG_IMAGE_SIZE, which computes the buffer size from it.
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
            // Rounds a channel to the nearest of 16 steps, 17 apart: 255 gives 263 / 17 = 15, "f",
            // and 128 gives 136 / 17 = 8.
            for (std::size_t part = first; part < first + 3; ++part)
                colors += "0123456789abcdef"[(pixels.at(part) + 8) / 17];
            colors += ' ';
        }
        return colors;
    }

    // Pixels of either whose colour the other has nowhere near. Two programs never smooth the same
    // edge alike.
    std::size_t countDifferent(const Picture& other) const
    {
        std::size_t count = 0;
        // Both directions are needed: a lone black dot in the other picture shows only when
        // looking from there. The first call also fails outside the other picture, which keeps the
        // second from reading past its pixels.
        for (std::size_t y = 0; y < height; ++y)
            for (std::size_t x = 0; x < width; ++x)
                count += !isAround(other, x, y) || !other.isAround(*this, x, y);
        return width == other.width && height == other.height ? count : width * height;
    }

    std::size_t width = 0, height = 0;
    std::vector<unsigned char> pixels;

private:
    bool isAround(const Picture& other, std::size_t x, std::size_t y) const
    {
        constexpr std::size_t reach = 1;
        // Applies to each channel by itself: 100 and 164 are alike, 100 and 165 are not.
        constexpr int tolerance = 64;
        const std::size_t own = (y * width + x) * 3;
        const auto isLike = [&](std::size_t theirs) {
            for (std::size_t part = 0; part < 3; ++part)
                if (std::abs(pixels[own + part] - other.pixels[theirs + part]) > tolerance)
                    return false;
            return true;
        };
        if (x >= other.width || y >= other.height)
            return false;
        if (isLike((y * other.width + x) * 3))
            return true;
        // Subtracting min(y, reach) keeps the unsigned row from wrapping below 0 at the top edge;
        // at y = 0 the search covers rows 0 and 1.
        for (std::size_t row = y - std::min(y, reach); row <= std::min(y + reach, other.height - 1);
             ++row)
            for (std::size_t column = x - std::min(x, reach);
                 column <= std::min(x + reach, other.width - 1); ++column)
                if (isLike((row * other.width + column) * 3))
                    return true;
        return false;
    }
};

}
