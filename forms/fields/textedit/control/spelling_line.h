#pragma once

#include "pellumo/api/types.h"

// The mark below a misspelled word: a zigzag between two points of one line, as far as it lies in
// the box. The text is turned by so many degrees.
void DrawSpellingLine(DrawContext context, const DeviceRect& box, DevicePoint from, DevicePoint to,
    std::int32_t degrees);
