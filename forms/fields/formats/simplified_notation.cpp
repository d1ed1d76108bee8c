/*
 * Splits a notation into field names, numbers and signs, escapes names so that they are read back
 * as one piece, and keeps the notation in a comment at the start of a script. Reading and escaping
 * both rest on continuesName, so a change to the signs alters the two together.
 */
#include "forms/fields/formats/simplified_notation.h"

#include <unicode/uchar.h>

namespace {

constexpr std::u16string_view start = u"/** BVCALC ", end = u" EVCALC **/";
// The backslash isn't among them, because the reader and EscapeForNotation each test for it before
// they ask continuesName.
constexpr std::u16string_view signs = u"+-*/=%!~^?:`'., []()><\n\r\t";

bool isDigit(char16_t unit)
{
    return unit >= u'0' && unit <= u'9';
}

// Names may end in numbers, but not begin with one.
bool continuesName(std::u16string_view name, char16_t unit)
{
    // "Item2" is one name, but "_1" is cut before the 1, as it doesn't begin with a letter.
    return isDigit(unit) ? !name.empty() && u_isalpha(name.front())
                         : signs.find(unit) == signs.npos;
}

// Between two names, a period can't be anything but that of a full name.
bool isPartOfName(std::u16string_view name, std::u16string_view rest)
{
    // "Order.Total" stays whole, while the period in "Order. " becomes a sign.
    return rest.front() == u'.' ? !name.empty() && rest.size() > 1 && continuesName(name, rest[1])
                                : continuesName(name, rest.front());
}

}

std::vector<NotationPiece> ReadSimplifiedNotation(std::u16string_view notation)
{
    std::vector<NotationPiece> pieces;
    while (!notation.empty()) {
        NotationPiece piece{NotationPiece::fieldName, {}, {}};
        std::size_t length = 0;
        while (length < notation.size()) {
            const std::u16string_view rest = notation.substr(length);
            const bool isEscaped = rest.front() == u'\\';
            if (!isEscaped && !isPartOfName(piece.text, rest))
                break;
            // The text loses the backslash but the length counts it, so typed keeps what was
            // written.
            piece.text += isEscaped ? rest.substr(1, 1) : rest.substr(0, 1);
            length += std::min<std::size_t>(rest.size(), isEscaped ? 2 : 1);
        }
        if (length > 0 && piece.text.empty()) { // a backslash at the end
            piece.kind = NotationPiece::sign;
        } else if (length == 0) {
            piece.kind = isDigit(notation.front()) ? NotationPiece::number : NotationPiece::sign;
            length = 1;
            if (piece.kind == NotationPiece::number) {
                const std::u16string_view number
                    = notation.substr(0, notation.find_first_not_of(u"0123456789.,"));
                // Marks behind the last digit are left for the next piece: "12,5," gives the
                // number "12,5" and a comma as a sign.
                length = number.find_last_of(u"0123456789") + 1;
            }
            piece.text = notation.substr(0, length);
        }
        piece.typed = notation.substr(0, length);
        notation.remove_prefix(length);
        pieces.push_back(std::move(piece));
    }
    return pieces;
}

std::u16string EscapeForNotation(std::u16string_view fieldName)
{
    std::u16string escaped;
    for (const char16_t unit : fieldName) {
        // "2nd" becomes "\2nd", and a period is escaped even inside a name.
        if (unit == u'\\' || !continuesName(escaped, unit))
            escaped += u'\\';
        escaped += unit;
    }
    return escaped;
}

std::u16string NotationAsComment(std::u16string_view notation)
{
    return std::u16string{start}.append(notation).append(end);
}

std::optional<std::u16string_view> FindNotation(std::u16string_view script)
{
    if (!script.starts_with(start))
        return std::nullopt;
    script.remove_prefix(start.size());
    // The view points into the script, which has to outlive it. Without the end mark, it takes all
    // the rest.
    return script.substr(0, script.find(end));
}
