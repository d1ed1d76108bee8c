#pragma once

#include "forms/engine/base/xq_string.h"

#include <optional>
#include <vector>

// In bytes. A longer picture fits nothing: some work on a picture grows with the square of its
// length.
inline constexpr std::size_t maxPictureLength = 16384;

// A piece of the body of a picture.
struct PictureItem {
    enum Kind { symbol, literal, quoted };

    // What a literal stands for in a text that is written: "*", "+" and "?" match several, and are
    // written as a space.
    char32_t written() const
    {
        const bool isWildcard = character == '*' || character == '+' || character == '?';
        return kind == literal && isWildcard ? U' ' : character;
    }

    Kind kind;
    char32_t character;
    std::size_t count = 1; // equal symbols in a row are one piece
};

// The pieces from left to right. Symbols are the ASCII letters, the characters of the set, also in
// their full-width forms, and whatever comes right after a closing quote. Nothing when a quote
// stays open, or the body is longer than maxPictureLength.
std::optional<std::vector<PictureItem>> ReadPictureItems(
    const xqString& body, const xqString& symbols);

// The position moves behind what the literal stands for. "*" is any space, "+" at least one, "?"
// any character, if there is one.
bool SkipPictureLiteral(const xqString& text, std::size_t& position, char32_t literal);
