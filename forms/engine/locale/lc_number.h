#pragma once

#include "forms/engine/locale/fallback_list.h"

#include <cstddef>
#include <optional>

// A number as forms store it, "-1234.5" in every locale, and as a locale writes it.
class LcNumber {
public:
    // The text isn't looked at before it is formatted.
    LcNumber(const xqString& canonicalText, const xqLocaleFallbackList& locale);
    // Reads the whole text by the body of a number picture, such as "z,zz9.99". It takes all that
    // format writes, also "$-5.00", where the minus stands before the digits because the picture has
    // no sign. Nothing for a text or a picture that doesn't fit.
    static std::optional<LcNumber> parse(
        const xqString& text, const xqString& picture, const xqLocaleFallbackList& locale);

    const xqString& getText() const { return text_; }
    double getValue() const { return value_; } // of a number that was read

    struct Formatted {
        xqString text;
        std::optional<std::size_t>
            radixPosition; // in characters; nothing when the picture has none
    };
    // By the body of a number picture. Empty when the text is no number, the picture is malformed
    // or has too few digits for the number.
    Formatted format(const xqString& picture) const;

private:
    xqString text_;
    double value_ = 0;
    xqLocaleFallbackList locale_;
};

const xqString& GetNumberPictureSymbols(); // the characters of number pictures
