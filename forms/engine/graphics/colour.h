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

    // As fractions.
    double getRed() const { return fraction(red); }
    double getGreen() const { return fraction(green); }
    double getBlue() const { return fraction(blue); }
    void setRed(double value) { red = component(value); }
    void setGreen(double value) { green = component(value); }
    void setBlue(double value) { blue = component(value); }
    // The colour stays; GraphicsError::invalidColourScale below 1.
    void setScale(std::int64_t newScale);

    friend bool operator==(const xqGfxColour& a, const xqGfxColour& b);

private:
    double fraction(std::int64_t value) const
    {
        return static_cast<double>(value) / static_cast<double>(scale);
    }
    std::int64_t component(double value) const;
};

// The colours that most things have.
enum class ColourKind { black, white, lightGrey, grey, darkGrey, own };
const xqGfxColour& GetStockColour(ColourKind kind); // not for `own`
ColourKind GetColourKind(const xqGfxColour& colour);
