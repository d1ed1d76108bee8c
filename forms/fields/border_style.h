#pragma once

#include <cstdint>

struct BorderStyle {
    enum Style : std::uint32_t {
        solid = 0,
        dashed = 1,
        beveled = 2,
        inset = 3,
        underline = 4,
        keepStyle = 5, // as an argument
    };
    static constexpr std::int32_t keepWidth = -1; // as an argument, like every negative width

    std::uint32_t style = solid;
    std::int32_t width = 1;

    friend bool operator==(const BorderStyle&, const BorderStyle&) = default;
};
static_assert(sizeof(BorderStyle) == 8); // other plug-ins pass it as it stands
