#pragma once

#include "pellumo/fonts/encodings.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace pellumo::fonts {

// One of the fourteen fonts that a PDF file may name without describing them. In thousandths.
struct StandardFont {
    std::string_view name;
    std::int16_t left, bottom, right, top; // of the font box
    std::int16_t capHeight;
    std::int16_t descent;
    BaseEncoding builtInEncoding;
    // The font that draws it here: measured alike, with outlines of its own.
    std::string_view substitute;
};

std::span<const StandardFont> allStandardFonts();

// Null when the name is not exactly one of the fourteen.
const StandardFont* findStandardFont(std::string_view name);

// Nothing when the font has no such glyph.
std::optional<std::int16_t> glyphWidth(const StandardFont& font, std::string_view glyph);

}
