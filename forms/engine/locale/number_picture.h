#pragma once

#include "forms/engine/locale/picture_items.h"

#include <memory>

// A symbol of number pictures. Its full-width form means the same, and is written in such forms.
struct NumberSymbol {
    explicit NumberSymbol(char32_t character);

    char32_t character;
    bool isFullWidth = false;
};

// The body of a number picture, checked, and what its symbols say together.
struct NumberPicture {
    // Null for a malformed one.
    static std::shared_ptr<const NumberPicture> find(const xqString& body);

    // The radix point is left out where the text is written, so all decimals must be there.
    bool hidesRadix() const { return radix == 'v' && !hasExponent; }

    std::vector<PictureItem> items; // "CR" and "DB" are the symbols "C" and "D"
    std::size_t firstDigit = 0; // the item; only when there are digits
    std::size_t integerDigits = 0;
    std::size_t fractionDigits = 0;
    char32_t radix = 0; // ".", "V" or "v"
    bool hasExponent = false;
    bool hasPercent = false;
    bool hasSign = false; // or parentheses
    bool hidesZero = true; // all digits are "z"
    bool hidesFraction = false; // all decimals are "z"
    bool keepsFraction = false; // all decimals are "8": there are as many as the number has

private:
    bool read(const xqString& body);
    void joinSignLetters();
    bool add(char32_t symbol, std::size_t count);
    bool addDigits(char32_t symbol, std::size_t count);

    bool isValid_ = false;
    bool isOpen_ = false;
    bool isClosed_ = false;
};
