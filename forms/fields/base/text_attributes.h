#pragma once

#include "forms/util/values/color_spec.h"

// How the text of a widget looks: what its default appearance says, with its alignment and the
// digits of its language. The defaults are those of a default appearance that says nothing.
struct TextAttributes {
    Fixed characterSpacing = 0;
    Fixed wordSpacing = 0;
    Fixed horizontalScaling = fixedFromInt(100); // percent
    Fixed leading = 0;
    Fixed rise = 0;
    Fixed fontSize = 0; // 0: as large as fits
    FixedMatrix matrix{};
    ColorSpec strokeColor;
    ColorSpec fillColor;
    std::uint16_t renderingMode = 0;
    std::uint16_t quadding = 0; // 0 left, 1 centre, 2 right
    Atom font = Atom::none;
    Atom fontResource = Atom::none; // its key in the form's default resources
    std::uint32_t rightToLeftOptions = 0; // bit 0: right to left
    std::uint32_t nativeZeroDigit = 48;

    friend bool operator==(const TextAttributes&, const TextAttributes&) = default;
};
// Other plug-ins pass the record as it stands.
static_assert(sizeof(TextAttributes) == 26 * 4);

// Which of the attributes a change is about.
enum TextAttributeMask : std::uint32_t {
    maskCharacterSpacing = 0x1,
    maskWordSpacing = 0x2,
    maskHorizontalScaling = 0x4,
    maskLeading = 0x8,
    maskRise = 0x10,
    maskFontSize = 0x20,
    maskMatrix = 0x40,
    maskStrokeColor = 0x80,
    maskFillColor = 0x100,
    maskRenderingMode = 0x200,
    maskQuadding = 0x400,
    maskFont = 0x800,
    maskFontResource = 0x1000,
    maskRightToLeft = 0x2000,
    maskNativeZeroDigit = 0x4000,
    maskWholeRecord = 0xFFFF,
};
