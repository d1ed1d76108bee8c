#pragma once

#include "forms/util/strings/form_string.h"

#include <vector>

// How wide text is in a font, and where its lines end. Widths are those at size 1; without a font
// every character is 1 wide.

Fixed MeasureTextWidth(const FormString& text, PDFont font, bool withTrailingBlanks);

// How many lines the text takes in that width, at most `limit` unless that is 0.
int CountTextLines(const FormString& text, PDFont font, Fixed width, int limit = 0);
// Appends the lines as well. Every line but the last one ends with a carriage return or line feed.
int BreakTextIntoLines(const FormString& text, PDFont font, Fixed width,
    std::vector<FormString>& lines, int limit = 0);
