/*
 * Cuts the body of a picture into pieces in one pass, and steps over what a literal piece stands
 * for in a text. Two flags carry the state of the pass: whether a quote is open, and whether one
 * has just closed. Equal symbols in a row share a piece, while literals and quoted characters stay
 * single.
 */
#include "forms/engine/locale/picture_items.h"

#include "forms/engine/base/digits.h"
#include "forms/engine/locale/char_classes.h"
#include "pellumo/api/ascii.h"

std::optional<std::vector<PictureItem>> ReadPictureItems(
    const xqString& body, const xqString& symbols)
{
    if (body.length() > maxPictureLength)
        return std::nullopt;
    const auto isSymbol
        = [&](char32_t c) { return isASCIILetter(c) || ContainsPictureChar(symbols, c); };
    std::vector<PictureItem> items;
    items.reserve(body.length());
    bool isQuoted = false;
    bool isAfterQuote = false;
    for (std::size_t position = 0; position < body.length();) {
        const char32_t c = body.nextCodePoint(position);
        if (c == '\'') {
            if (isQuoted && body.view().substr(position).starts_with('\'')) {
                items.push_back({PictureItem::quoted, c});
                ++position;
            } else {
                // The character after a closing quote starts a new symbol piece even if it equals
                // the one before the quotes: "9''9" gives two pieces of count 1, not one of count
                // 2.
                isAfterQuote = isQuoted;
                isQuoted = !isQuoted;
            }
        } else if (isQuoted) {
            items.push_back({PictureItem::quoted, c});
        } else if (isAfterQuote) {
            items.push_back({PictureItem::symbol, c});
            isAfterQuote = false;
        } else if (!isSymbol(c)) {
            items.push_back({PictureItem::literal, c});
        } else if (!items.empty() && items.back().kind == PictureItem::symbol
            && items.back().character == c) {
            ++items.back().count;
        } else {
            items.push_back({PictureItem::symbol, c});
        }
    }
    if (isQuoted)
        return std::nullopt;
    return items;
}

bool SkipPictureLiteral(const xqString& text, std::size_t& position, char32_t literal)
{
    // The position moves on even when the character differs, so a caller has to give up on false.
    if (literal != '*' && literal != '+')
        return text.nextCodePoint(position) == literal || literal == '?';
    const std::size_t start = position;
    // The position follows only once a space was seen, so the first other character stays unread.
    for (std::size_t next = start; IsSpaceChar(text.nextCodePoint(next));)
        position = next;
    return literal == '*' || position > start;
}
