#pragma once

#include "pellumo/api/core_tool.h"

// What the host asks of those who draw pages themselves, to find words on them.

// Characters that stand on one line in one font. It is lent for the call, with all that it points
// to. Lengths are in points, places from the lower left corner of the page.
struct PageTextRun {
    std::int32_t length = 0; // UTF-16 code units
    std::int32_t reserved = 0;
    const char16_t* text = nullptr;
    std::int32_t tag = 0; // the finder's own
    std::int32_t flags = 0;
    FixedMatrix matrix; // from the run's start, on its base line
    Fixed reserved2 = 0;
    Fixed height = 0;
    Fixed width = 0;
    Fixed reserved3 = 0;
    const Fixed* offsets = nullptr; // of each code unit from the start
    const Fixed* advances = nullptr; // none for the second half of a pair
    PDFont font = nullptr; // may be null
    Fixed lineHeight = 0;
    std::byte reserved4[24] = {};
    std::uint16_t reserved5 = 0xFFFF;
    CosObj object = nullptr;
    std::uint64_t reserved6 = 0;
};
static_assert(sizeof(PageTextRun) == 136 && offsetof(PageTextRun, tag) == 16
    && offsetof(PageTextRun, matrix) == 24 && offsetof(PageTextRun, height) == 52
    && offsetof(PageTextRun, offsets) == 64 && offsetof(PageTextRun, font) == 80
    && offsetof(PageTextRun, reserved5) == 116 && offsetof(PageTextRun, object) == 120);

struct TextFinderOptions {
    std::byte reserved[24] = {};
    std::uint16_t leavesOutFields = 0; // that somebody may fill in
};
static_assert(offsetof(TextFinderOptions, leavesOutFields) == 24);
