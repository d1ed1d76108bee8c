#pragma once

#include "pellumo/api/font_engine.h"

// What the glyphs of a text object say: a font knows only one character for each, which may be
// another one that looks the same, or none.
struct TpxTextMeaning {
    const char32_t* characters = nullptr;
    // By glyph, where its characters end; those of the first begin the text. One that goes on with
    // what the glyph before it says has none.
    const std::size_t* ends = nullptr;
    static constexpr auto asFontSays = static_cast<std::size_t>(-1); // in place of an end
};

struct TpxTextMeaningInterface {
    static constexpr char name[] = "TpxTextMeaningInterface";

    void (*SetMeaning)(TpxText text, const TpxTextMeaning* meaning); // keeps its own copy
    const TpxTextMeaning* (*GetMeaning)(TpxText text); // null when it has none
};
