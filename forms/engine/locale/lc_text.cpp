/*
 * Writes a text value through a picture and reads such a written text back into the bare value.
 * Both directions split the picture into items with the same symbol list and walk them in step
 * with a position in the text, which nextCodePoint moves on. isPlace tells symbols that take a
 * character from those that stand for themselves, and fitsPlace checks the character taken. The
 * first mismatch ends the work with an empty string or nullopt, so no partial result gets out.
 */
#include "forms/engine/locale/lc_text.h"

#include "forms/engine/base/digits.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/locale/picture_items.h"

namespace {

// A symbol that stands for a character of the value; others stand for themselves.
bool isPlace(char32_t symbol)
{
    // The tab symbol is in the symbol list but takes no character of the value.
    return symbol != 't' && ContainsPictureChar(GetTextPictureSymbols(), symbol);
}

// Full-width symbols take plain characters and write them in full width.
bool fitsPlace(char32_t character, char32_t symbol)
{
    switch (FromFullWidthChar(symbol)) {
    case '9':
        return IsDigitChar(character);
    case 'A':
        return IsLetterOrMark(character);
    case 'O':
    case '0':
        return IsAlphanumeric(character);
    // 'X' lands here and takes any character.
    default:
        return true;
    }
}

char32_t writtenSymbol(char32_t symbol)
{
    return symbol == 't' ? U'\t' : symbol;
}

}

const xqString& GetTextPictureSymbols()
{
    static const xqString symbols = "9AO0Xt"_xq;
    return symbols;
}

xqString LcText::format(const xqString& picture) const
{
    const auto items = ReadPictureItems(picture, GetTextPictureSymbols());
    if (!items)
        return xqString::getEmpty();
    xqString result = xqString::getEmpty();
    std::size_t position = 0;
    for (const PictureItem& item : *items) {
        if (item.kind != PictureItem::symbol) {
            result.appendCodePoint(item.written());
            continue;
        }
        for (std::size_t i = 0; i < item.count; ++i) {
            // Checked before the kind of symbol, so even a tab needs a character still to come:
            // "12" by "99t" gives an empty string.
            if (position >= text_.length())
                return xqString::getEmpty();
            if (!isPlace(item.character)) {
                result.appendCodePoint(writtenSymbol(item.character));
                continue;
            }
            const char32_t character = text_.nextCodePoint(position);
            if (!fitsPlace(character, item.character))
                return xqString::getEmpty();
            // A symbol beyond ASCII counts as a wide one: "12" by "９９" becomes "１２".
            result.appendCodePoint(ToFullWidthChar(character, item.character > 0x7F));
        }
    }
    // A picture of literals alone shows any value.
    return position == 0 || position == text_.length() ? result : xqString::getEmpty();
}

std::optional<LcText> LcText::parse(const xqString& text, const xqString& picture)
{
    const auto items = ReadPictureItems(picture, GetTextPictureSymbols());
    if (!items)
        return std::nullopt;
    xqString value = xqString::getEmpty();
    std::size_t position = 0;
    bool isAfterQuoted = false;
    for (const PictureItem& item : *items) {
        const bool isQuoted = item.kind == PictureItem::quoted;
        // A quoted text itself must be complete: "a" by "'ab'" fails at the "b", while "ab" by
        // "'ab'9" is done with an empty value.
        if (position >= text.length()) {
            if (isAfterQuoted && !isQuoted)
                break; // what follows a quoted text may be missing
            return std::nullopt;
        }
        isAfterQuoted = isQuoted;
        if (item.kind == PictureItem::literal) {
            if (!SkipPictureLiteral(text, position, item.character))
                return std::nullopt;
            continue;
        }
        for (std::size_t i = 0; i < item.count; ++i) {
            if (position >= text.length())
                return std::nullopt;
            char32_t character = text.nextCodePoint(position);
            if (isQuoted || !isPlace(item.character)) {
                if (character != (isQuoted ? item.character : writtenSymbol(item.character)))
                    return std::nullopt;
                continue;
            }
            // The value is kept in plain width, so "１２" by "９９" gives back "12".
            if (item.character > 0x7F)
                character = FromFullWidthChar(character);
            if (!fitsPlace(character, item.character))
                return std::nullopt;
            value.appendCodePoint(character);
        }
    }
    // Left-over text is a misfit: "123" by "99" fails after two characters.
    if (position < text.length())
        return std::nullopt;
    return LcText(value);
}
