#pragma once

#include "pellumo/api/types.h"
#include "pellumo/security/legible_page.h"

#include <string>

namespace pellumo::security {

// What an annotation's picture says, whichever program has drawn it: its letters without blanks,
// and whether it has more than those, a background and a border.
struct DrawnWords {
    // A raised border and a round one have fewer lines. Letters can be drawn of such, too.
    static constexpr int mostLinesOfBorder = 16;
    DrawnWords() = default;
    explicit DrawnWords(CosObj annotation, int mostLines = mostLinesOfBorder);

    void take(LegibleWords legible); // in place of its letters

    bool isEmpty() const { return text.empty() && !hasPicture; }
    // Numbers may have got their decimals, and their currency.
    bool isSame(const DrawnWords& other) const;
    // The same for that value, and nothing new right beside it.
    bool staysIn(const DrawnWords& later, const std::string& value) const;
    // In whatever format the form has for it.
    bool isTyped(const std::string& value) const;

    std::string text; // in UTF-8
    bool hasPicture = false;
    bool isPale = false; // as paper, on which nobody can read it
    std::string front, behind; // what others draw so close to it that it is read as one
    int turn = 0; // by so many right angles
};

// The form XObject that is shown; null when there is none.
CosObj drawingOf(CosObj annotation);

std::string withoutBlanks(std::u16string text); // in UTF-8
// Whether a field says the same in two formats, as 12500 in "12,500" and "EUR12,500.00". 12.5 in
// "12.5" and "12,500" it doesn't.
bool showSameValue(const std::string& value, const std::string& one, const std::string& other);
// "EUR1,222.50" shows 1222.5.
bool isAmountOf(const std::string& shown, const std::string& value);

}
