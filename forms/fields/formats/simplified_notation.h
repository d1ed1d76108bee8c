#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Arithmetic in which every word is the name of a field: `net * 2 + order.tax`. A backslash makes
// any character a part of the name. The notation stays in the script that is made of it as a
// comment, from which it is read again.

struct NotationPiece {
    enum Kind { fieldName, number, sign };
    Kind kind;
    std::u16string text; // as it was typed; of a field its name
    std::u16string_view typed;
};
std::vector<NotationPiece> ReadSimplifiedNotation(std::u16string_view notation);

std::u16string EscapeForNotation(std::u16string_view fieldName);

std::u16string NotationAsComment(std::u16string_view notation);
// What a script begins with, up to its end where the comment isn't closed; nothing for other
// scripts.
std::optional<std::u16string_view> FindNotation(std::u16string_view script);
