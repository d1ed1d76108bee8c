#pragma once

#include <cstdint>

// Keys as the host hands them on. A character stands for itself; these stand for what no character
// is.
enum Key : char16_t {
    homeKey = 1,
    enterKey = 3, // of the number pad
    endKey = 4,
    backspaceKey = 8,
    tabKey = 9,
    lineFeedKey = 10,
    pageUpKey = 11,
    pageDownKey = 12,
    returnKey = 13,
    escapeKey = 27,
    leftKey = 28,
    rightKey = 29,
    upKey = 30,
    downKey = 31,
    spaceKey = 32,
    deleteKey = 127,
};

enum Modifier : std::int16_t { shiftKey = 1, optionKey = 2, commandKey = 4, controlKey = 8 };
