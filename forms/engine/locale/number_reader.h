#pragma once

#include "forms/engine/locale/fallback_list.h"
#include "forms/engine/locale/number_picture.h"

struct NumberText {
    xqString canonicalText; // "-1234.5"; empty when the picture has no digits
    bool isPercent = false; // the text is a hundred times the number
};
// The whole text, as the picture wants it. Digits may be missing on the left, and the separators of
// groups if no more than one group has digits.
std::optional<NumberText> ReadFormattedNumber(
    const xqString& text, const NumberPicture& picture, const xqLocaleFallbackList& locale);
