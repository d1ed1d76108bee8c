#pragma once

#include "forms/engine/text/unicode/char_properties.h"

#include <cstddef>

// What no line ends inside of: characters that share glyphs, and the marks on them.
struct xqTextWrapCluster {
    std::size_t start = 0;
    std::size_t end = 0;
    float width = 0;
    float extraSpacing = 0; // which is part of the width
    char32_t character = 0; // the first
    xqLineBreakClass breakClass = xqLineBreakClass::AL;
};

// Whole clusters of the scratch line that may become part of a line.
struct xqTextBreakCandidate {
    bool isValid() const { return end > start; }
    std::size_t getTrailingCount() const { return trailingSpaces + trailingGlue; }

    void extend(const xqTextWrapCluster& cluster)
    {
        if (!isValid())
            *this = {.start = cluster.start};
        end = cluster.end;
        width += cluster.width;
        if (cluster.breakClass == xqLineBreakClass::GL) {
            ++trailingGlue;
        } else if (cluster.breakClass == xqLineBreakClass::SP) {
            ++trailingSpaces;
        } else {
            innerSpaces += getTrailingCount();
            trailingSpaces = trailingGlue = 0;
        }
    }

    // Takes over the one that follows, which is left empty.
    void merge(xqTextBreakCandidate& pending)
    {
        if (!pending.isValid())
            return;
        if (!isValid()) {
            pending.width += carriedWidth;
            *this = pending;
        } else {
            if (pending.getTrailingCount() < pending.end - pending.start) {
                innerSpaces += getTrailingCount() + pending.innerSpaces;
                trailingSpaces = trailingGlue = 0;
            }
            trailingSpaces += pending.trailingSpaces;
            trailingGlue += pending.trailingGlue;
            end = pending.end;
            width += pending.width;
        }
        pending = {};
    }

    std::size_t start = 0;
    std::size_t end = 0;
    float width = 0; // without that of tabs, but for what is added for them
    float carriedWidth = 0; // of a list item's marker, which it gets when it becomes valid
    std::size_t innerSpaces = 0;
    std::size_t trailingSpaces = 0;
    std::size_t trailingGlue = 0;
};
