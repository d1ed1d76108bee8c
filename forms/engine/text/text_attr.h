#pragma once

#include "pellumo/api/types.h"

#include <optional>

// What is said of a text of the engine; what has no value is not said. Lengths are in points.
struct xqTextAttr {
    enum class HorizontalAlign { left = 1, centre, right, justify, justifyAll, radix };
    enum class VerticalAlign { top = 1, middle, bottom };

    std::optional<HorizontalAlign> horizontalAlign;
    std::optional<VerticalAlign> verticalAlign;
    std::optional<Fixed> marginLeft;
    std::optional<Fixed> textIndent; // of the first line
    std::optional<Fixed> spaceBefore;
};
