#pragma once

#include "pellumo/api/types.h"

#include <cstddef>

// The attributes of edited text, as menus, bars, pages and other plug-ins name them. Behind each
// stands the member of TextAttributeValue that it uses. Lengths are in points.
enum class TextAttributeId : std::int8_t {
    alignment = 0, // measured: a ParagraphAlignment, and the offset of the radix point
    verticalAlignment = 1, // code: 0 top, 1 middle, 2 bottom; of the whole field
    color = 2, // color
    typeface = 3, // typeface: the reader destroys it, the writer keeps it
    size = 4, // size
    bold = 5, // flag
    italic = 6, // flag
    subscript = 7, // flag
    superscript = 8, // flag
    lineThrough = 9, // code: 0 none, 1 single, 2 double
    underline = 10, // code: a LineKind
    overline = 11, // the same
    lineSpacing = 14, // measured: a LineSpacing, and the exact height
    leftMargin = 15, // length
    rightMargin = 16, // length
    firstLineIndent = 17, // length
    spaceBefore = 18, // length
    spaceAfter = 19, // length
    baselineShift = 20, // length: read positive upwards, written positive downwards
    runDirection = 21, // code: a Direction
    digits = 22, // digitZero; of the whole field
    paragraphDirection = 23, // code: a Direction
    tabInterval = 24, // length, in the person's units
    tabStops = 25, // tabs, in the person's units
    nextDefaultTab = 26, // length, in the person's units; only read
    bulletedList = 27, // list
    numberedList = 28, // list
    decreaseIndent = 31, // only written
    increaseIndent = 32, // only written
};

// Other plug-ins get the record as it stands.
union TextAttributeValue {
    enum ParagraphAlignment : std::int8_t {
        left,
        centre,
        right,
        justify,
        justifyAll, // reads as `justify`
        radixAsRead,
        radixToWrite,
    };
    enum LineKind : std::int8_t { noLine, singleWords, singleLine, doubleWords, doubleLine };
    enum LineSpacing : std::int8_t { singleSpacing, oneAndAHalf, doubleSpacing, exactSpacing };
    enum Direction : std::int8_t { neutral, leftToRight, rightToLeft };

    struct Measured {
        std::int8_t code;
        Fixed length;
    };
    struct Color {
        std::int8_t space; // 1, RGB; the writer's is not looked at
        Fixed red, green, blue;
    };
    struct Tabs {
        static constexpr std::uint32_t most = 500;
        Measured stops[most]; // 0 left, 1 centre, 2 right, 3 decimal
        std::uint32_t count;
    };
    struct List {
        std::uint32_t style; // a ListFormat
        std::uint32_t kind; // follows from the attribute
        std::int32_t start;
        std::uint16_t continues; // numbers begin with those of the items around
        std::uint16_t force;
    };

    std::byte bytes[4008] = {};
    std::int8_t code;
    std::uint16_t flag;
    Fixed length;
    double size;
    char32_t digitZero;
    HostText typeface;
    Color color;
    Measured measured;
    Tabs tabs;
    List list;
};
static_assert(
    sizeof(TextAttributeValue) == 4008 && offsetof(TextAttributeValue, tabs.count) == 4000);

// The character behind the start of the selection.
struct CharAtCaret {
    char32_t character = 0; // 0 at the end
    char32_t variationSelector = 0; // the one behind it, or 0
};
