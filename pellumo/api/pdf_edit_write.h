#pragma once

#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/table.h"

#include <cstddef>

// Making page contents, and fonts for them.

struct ContentColor {
    ContentColorSpace space = nullptr; // null: the colour is not set
    Fixed components[10] = {};
    ContentElement pattern = nullptr;
};
static_assert(sizeof(ContentColor) == 56);

struct DashPattern {
    Fixed phase = 0;
    std::int32_t count = 0; // 0: a solid line
    Fixed lengths[11] = {};
};

// An element drawn without one uses what the page starts with. A member left zero is not set.
struct GraphicsState {
    std::uint32_t flags = 0;
    ContentColor fill;
    ContentColor stroke;
    DashPattern dash;
    Fixed lineWidth = 0;
    Fixed miterLimit = 0;
    Fixed flatness = 0;
    std::int32_t lineCap = 0;
    std::int32_t lineJoin = 0;
    void* reserved = nullptr;
    ContentExtGState extGState = nullptr; // opacity
    std::byte reservedToo[24] = {};
};
static_assert(offsetof(GraphicsState, fill) == 8 && offsetof(GraphicsState, stroke) == 64);
static_assert(offsetof(GraphicsState, dash) == 120 && offsetof(GraphicsState, lineWidth) == 172);
static_assert(offsetof(GraphicsState, extGState) == 200 && sizeof(GraphicsState) == 232);

struct TextState {
    Fixed letterSpacing = 0; // in sizes of the font, behind each letter
    Fixed reserved[6] = {};
};
static_assert(sizeof(TextState) == 28);

struct ImageAttributes {
    std::uint32_t flags = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t bitsPerComponent = 0;
    Fixed decode[8] = {}; // a pair for each component
    std::int32_t intent = 0;
};
static_assert(sizeof(ImageAttributes) == 52);

struct IndexedSpaceData {
    std::uint64_t size = 40;
    ContentColorSpace base = nullptr;
    std::uint16_t highestIndex = 0;
    const std::uint8_t* lookup = nullptr;
    std::int32_t lookupLength = 0;
};
static_assert(sizeof(IndexedSpaceData) == 40);

// A glyph in its place on the page, and the code points that it stands for.
struct ShownGlyph {
    std::uint16_t glyph = 0;
    std::int32_t first = 0;
    std::int32_t count = 0;
    float x = 0;
    float y = 0;
};

// Glyphs whose text nobody can tell from the font.
struct ActualTextSpan {
    std::int32_t firstGlyph = 0; // in the list of shown glyphs
    std::int32_t glyphCount = 0;
    std::int32_t firstCodePoint = 0;
    std::int32_t codePointCount = 0;
};
struct ActualTextSpans {
    std::int32_t count = 0;
    ActualTextSpan* spans = nullptr;
};

#define PELU_TABLE PDFEditWrite
#include "pellumo/api/declare_table.h"
