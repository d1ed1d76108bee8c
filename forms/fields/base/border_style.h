#pragma once

#include "pellumo/api/types.h"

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

// The names that files have for them; solid for what is none.
Atom BorderStyleToName(std::uint32_t style);
std::uint32_t BorderStyleFromName(Atom name);
