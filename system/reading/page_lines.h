#pragma once

#include "pellumo/api/types.h"

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace os {

inline double heightOf(const FixedRect& rect)
{
    return double(rect.top) - rect.bottom;
}

inline double centerOf(const FixedRect& rect)
{
    return (double(rect.left) + rect.right) / 2;
}

inline double middleOf(const FixedRect& rect)
{
    return rect.bottom + heightOf(rect) / 2;
}

inline bool isNear(Fixed one, Fixed other, double distance)
{
    return std::abs(double(one) - other) < distance;
}

inline bool isAboveOrBelow(const FixedRect& one, const FixedRect& other)
{
    return one.left < other.right && other.left < one.right;
}

double medianOf(std::vector<double> numbers); // there must be some

// A field on a page.
struct TabStop {
    enum class Kind : std::uint8_t { field, box, button }; // a box is checked
    std::size_t number = 0; // in the order of Tab
    Kind kind = Kind::field;
    FixedRect place;
    std::size_t frame = 0; // the number of the one that it is told within; 0 for most
};

// How far a text is above or below the line of a stop.
double missOf(const FixedRect& text, const FixedRect& stop);
bool isBeside(const FixedRect& text, const FixedRect& stop);
// Whether a check box or radio button stands in its line, before it.
bool isBehindBox(const FixedRect& text, const std::vector<TabStop>& stops);
// Whether a text stands right above a box, as a question above its first answer.
bool isQuestionAbove(const FixedRect& text, const TabStop& stop);

// Stops beside each other: rows from the top, each from the left.
using StopRow = std::vector<std::size_t>;
std::vector<StopRow> findRows(const std::vector<TabStop>& stops);

bool hasLetters(const std::string& text, bool orDigits = true);

// "3.", "b)" or a bullet.
bool isItemNumber(const std::string& text);

// How many letters of a text are read from the right, less those that are read from the left.
std::int32_t lettersFromRight(const std::string& text);

// Texts of a page that stand on one line without a gap, and links between them.
struct PageLine {
    FixedRect place;
    std::vector<std::size_t> texts; // their numbers, from the left
    std::size_t row = 0; // the same for the parts of a table's row, and for no others
    bool isInCell = false; // which has its own row
    std::vector<std::size_t> columns; // that it is in, from the outermost; no two have one number
    std::optional<std::size_t> labelled; // the number of the stop whose label it is
    bool isBehindLabelled = false;
    // What its words tell of the lines around it
    bool beginsInSentence = false; // with a small letter or a comma
    char last = 0; // its last character, if that is of ASCII
    bool isLong = false; // it has three words at least
    double firstWord = 0; // its width
    std::size_t frame = 0; // as that of a stop
    std::string words = {};
};

// Puts texts that stand below each other, in this order, into one line with this place.
void putInLine(
    std::vector<FixedRect>& places, const std::vector<std::size_t>& texts, const FixedRect& line);

// Whether texts below each other, from the top, are notes on the fields before them, and not one
// text beside these all.
bool areNotes(const std::vector<const PageLine*>& lines, const std::vector<FixedRect>& fields);

// In no order; each has its texts from the left. Texts of which each begins over its own field are
// apart, however close.
std::vector<PageLine> joinTexts(
    const std::vector<FixedRect>& places, const std::vector<TabStop>& stops);

// The lines of a page, with what their words tell, in the order in which people read them. What
// stands side by side is read row by row, as tables are, unless it was drawn column by column.
// `drawn` has the place of each text in the order of drawing, and 0 where nobody knows. All other
// places are as the page is seen, and from left to right.
std::vector<PageLine> readLines(std::vector<PageLine> lines,
    const std::vector<std::uint32_t>& drawn, const std::vector<TabStop>& stops, bool isEndOfPage);

}
