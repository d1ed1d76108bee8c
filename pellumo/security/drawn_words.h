#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What an annotation's picture says, whichever program has drawn it: its letters without blanks,
// and whether it has more than those, a background and a border.
struct DrawnWords {
    // A raised border and a round one have fewer lines. Letters can be drawn of such, too.
    static constexpr int mostLinesOfBorder = 16;
    explicit DrawnWords(CosObj annotation, int mostLines = mostLinesOfBorder);

    bool isEmpty() const { return text.empty() && !hasPicture; }
    // Numbers may have got their decimals, and their currency.
    bool isSame(const DrawnWords& other) const;

    std::string text; // in UTF-8
    bool hasPicture = false;
    bool isPale = false; // as paper, on which nobody can read it
};

// The form XObject that is shown; null when there is none.
CosObj drawingOf(CosObj annotation);

std::string withoutBlanks(std::u16string text); // in UTF-8
// "EUR1,222.50" shows 1222.5.
bool isAmountOf(const std::string& shown, const std::string& value);

}
