#pragma once

#include <algorithm>
#include <cstdint>

// Intensities of 0 to the scale, which stands for the full one.
struct xqGfxColour {
    std::int64_t red = 0;
    std::int64_t green = 0;
    std::int64_t blue = 0;
    std::int64_t scale = 100;

    constexpr xqGfxColour() = default;
    // Cut to the scale; one below 1 is 100.
    constexpr xqGfxColour(
        std::int64_t red, std::int64_t green, std::int64_t blue, std::int64_t scale)
        : scale(scale < 1 ? 100 : scale)
    {
        const auto cut = [this](std::int64_t value) {
            return std::clamp<std::int64_t>(value, 0, this->scale);
        };
        this->red = cut(red);
        this->green = cut(green);
        this->blue = cut(blue);
    }
};
