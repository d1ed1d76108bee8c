#pragma once

#include "pellumo/api/types.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::ui {

// The attributes of rich text, as CSS and as the entries of a span's cabinet. What has no value is
// not said.
struct TextStyle {
    std::optional<std::string> alignment; // left, center, right, justify
    std::vector<std::string> families; // in order of preference
    std::optional<double> size; // points
    std::optional<std::string> posture; // normal, italic
    std::optional<std::int32_t> weight; // 100 to 900
    std::optional<std::string> stretch;
    std::optional<std::array<double, 3>> color; // red, green, blue from 0 to 1
    std::optional<bool> underline;
    std::optional<bool> strikethrough;
    std::optional<bool> superscript;
    std::optional<bool> subscript;

    friend bool operator==(const TextStyle&, const TextStyle&) = default;
};

// Puts what the declarations say over `style`. Others, and values that make no sense, are ignored.
void applyCSS(TextStyle& style, std::string_view declarations);

// What `style` says otherwise than `base`.
TextStyle difference(const TextStyle& style, const TextStyle& base);

// Declarations for all that the style says, the alignment aside.
std::string toCSS(const TextStyle& style);

void putIntoCab(HostCab cabinet, const TextStyle& style);
TextStyle styleFromCab(HostCab cabinet);

}
