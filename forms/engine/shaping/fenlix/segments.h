#pragma once

#include "forms/engine/shaping/fenlix/extensions.h"

#include <deque>

namespace shaping {

// The high byte counts the groups of passes that are done; the low one is 4 from the layout of the
// line on, and 6 once marks are placed.
using Stage = std::uint32_t;

namespace stages {
inline constexpr Stage mapped = 0x100;
inline constexpr Stage defaultsApplied = 0x200;
inline constexpr Stage formsApplied = 0x300;
inline constexpr Stage featuresApplied = 0x400;
inline constexpr Stage layingOutLine = 0x404;
inline constexpr Stage done = 0x606;
}

// Glyphs that were shaped apart from the rest, and skip the passes that they have behind them.
struct FenlixSegment {
    Stage segStage = 0;
    float segStart = 0;
    float segWidth = 0;
    // Despite their names, the first two are its source among the saved characters, and the third
    // is the number of its strikes.
    int segIndex = -1;
    int segGlyphCount = 0;
    int segCharCount = 0;
    ExtensionAttributeList attributes;
    const WRExtension* segData = nullptr; // the one that made it

    void grow(int glyphs, int chars, float width)
    {
        segGlyphCount += glyphs;
        segCharCount += chars;
        segWidth += width;
    }
};

using SegmentBuffer = std::deque<FenlixSegment>;

}
