#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <optional>

// What was typed in the digits 0 to 9, where the locale has others but keyboards often don't: the
// text in the locale's own digits. In a number, what stands behind a digit as in "1,234.5" or "50%"
// becomes the locale's symbol. Nothing when the text needs no change.
std::optional<xqString> FromPlainDigits(
    const xqString& text, const xqLocaleFallbackList& locale, bool isNumber);

// The digits of the locale as 0 to 9; all else stays.
xqString ToPlainDigits(const xqString& text, const xqLocaleFallbackList& locale);
