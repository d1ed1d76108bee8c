#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <span>
#include <string>

// A colour, or the absence of one (`transparent`). Preferences store the record as it stands.
struct ColorSpec {
    enum Space : std::int8_t { gray = 0, rgb = 1, cmyk = 2, transparent = 127 };

    Space space = gray;
    Fixed components[4] = {}; // as many as the space needs: gray; red, green, blue; C, M, Y, K

    // The components that the space uses; none for no colour.
    std::span<const Fixed> usedComponents() const;

    void set(Space newSpace, Fixed c1 = 0, Fixed c2 = 0, Fixed c3 = 0, Fixed c4 = 0);
    bool isSpace(int code) const { return space == static_cast<std::int8_t>(code); }

    // False for a target that is no colour space. Any colour becomes mid-gray where its own space
    // is none, and what a transparent one becomes is the same.
    bool convertToSpace(Space target);

    // Each value from 0 to 255.
    void setRGB8(std::uint8_t red, std::uint8_t green, std::uint8_t blue);
    struct RGB8 {
        std::uint8_t red, green, blue;
        friend bool operator==(const RGB8&, const RGB8&) = default;
    };
    RGB8 getRGB8() const;

    // Reads a PDF colour array, whose length tells the space. False, and no change, when the object
    // is no array.
    bool setFromCosArray(CosObj array);

    // The operator of page content that sets this colour, such as "1 0 0 RG"; empty for no colour.
    std::string toPDFOperator(bool stroke) const;

    // Components that the space does not use don't count.
    bool equals(const ColorSpec& other) const;
    friend bool operator==(const ColorSpec& a, const ColorSpec& b) { return a.equals(b); }
};
static_assert(sizeof(ColorSpec) == 20);

// Three values of 16 bits, as dialogs hold colours. No colour has none.
struct RGB16 {
    std::uint16_t red = 0, green = 0, blue = 0;
    friend bool operator==(const RGB16&, const RGB16&) = default;
};
std::optional<RGB16> ColorToRGB16(const ColorSpec& color);
ColorSpec RGB16ToColor(const RGB16& color);

// The operator as a default appearance has it: "1 0 0 rg ", with fewer decimals and a space behind
// it. Empty for no colour.
std::string ColorToOperatorText(const ColorSpec& color, bool fill);
bool IsColorZero(const ColorSpec& color); // every component; false for no colour
