#pragma once

#include "forms/host/tables/atoms.h"

#include <cstdint>

// How the icon of a button fits into it. A new record scales the icon always, in proportion, and
// centres it.
struct IconFit {
    enum Member : std::uint32_t {
        scaleWhenMember = 1,
        scaleHowMember = 2,
        alignmentMember = 4,
        boundsMember = 8
    };

    std::uint32_t members = 15; // those that count
    Atom scaleWhen = "A"_atom; // A always, B a bigger icon, S a smaller one, N never
    Atom scaleHow = "P"_atom; // P in proportion, A to the size of the button
    Fixed horizontal = fixedOne / 2; // the part of the free space that is left of the icon
    Fixed vertical = fixedOne / 2; // and below it
    std::uint16_t ignoresBorder = 0;

    friend bool operator==(const IconFit&, const IconFit&) = default;
};
