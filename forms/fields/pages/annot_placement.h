#pragma once

#include "pellumo/api/types.h"

// A page as it is shown: what part of it, and turned by how many degrees.
struct ShownPage {
    FixedRect cropBox;
    int rotation = 0; // 0, 90, 180 or 270; any other counts as 0
};

// The rectangle on another page at the same distance from the upper left corner, as they are shown.
FixedRect MapAnnotRectBetweenPages(
    const ShownPage& source, const ShownPage& destination, const FixedRect& rect);
