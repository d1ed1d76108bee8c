/*
 * Parses the body of a number picture into items and sums up what they say: digit counts, the
 * radix symbol and flags. Callers go through find, which keeps the result for a body. Reading
 * splits the body, joins sign letters and passes the symbols in order to add, which checks them
 * against those before; one misplaced symbol fails the whole body.
 */
#include "forms/engine/locale/number_picture.h"

#include "forms/engine/locale/lc_number.h"
#include "forms/engine/locale/picture_memory.h"

#include <string_view>

const xqString& GetNumberPictureSymbols()
{
    static const xqString symbols = "(%$,.)89BCDERSVZbcdrsvzt"_xq;
    return symbols;
}

NumberSymbol::NumberSymbol(char32_t symbol)
    : character(symbol)
{
    constexpr std::u32string_view folded = U"＄％（），．８９ＥＳＶＺｓｖｚ";
    // U+FF19 less 0xFEE0 is U+0039, "9". Full-width characters outside this list stay as they are
    // and aren't marked.
    if (symbol > 0x7F && folded.find(symbol) != folded.npos) {
        character -= U'！' - U'!';
        isFullWidth = true;
    }
}

std::shared_ptr<const NumberPicture> NumberPicture::find(const xqString& body)
{
    static PictureMemory<NumberPicture> memory;
    auto found = memory.get(body, [](const xqString& body) {
        NumberPicture picture;
        // The verdict is stored in the picture, so a malformed body has a result to remember too.
        picture.isValid_ = picture.read(body);
        return picture;
    });
    return found->isValid_ ? found : nullptr;
}

bool NumberPicture::read(const xqString& body)
{
    auto found = ReadPictureItems(body, GetNumberPictureSymbols());
    if (!found)
        return false;
    items = std::move(*found);
    // Has to come before the loop: joining erases items, and firstDigit is an index into them.
    joinSignLetters();
    for (std::size_t i = 0; i < items.size(); ++i) {
        if (items[i].kind != PictureItem::symbol)
            continue;
        // Until digits are counted, firstDigit moves along: in "$zz9" it is 0, then 1, and the "9"
        // leaves it there.
        const bool hadDigits = integerDigits + fractionDigits > 0;
        if (!add(NumberSymbol(items[i].character).character, items[i].count))
            return false;
        if (!hadDigits)
            firstDigit = i;
    }
    return true;
}

void NumberPicture::joinSignLetters()
{
    for (std::size_t i = 0; i + 1 < items.size(); ++i) {
        const PictureItem& first = items[i];
        PictureItem& second = items[i + 1];
        if (first.kind != PictureItem::symbol || second.kind != PictureItem::symbol
            || first.count != 1)
            continue;
        // Both letters must have the same case. One of the second letters is used up, so "CRR"
        // leaves a single "R" after the sign.
        const char32_t c = first.character;
        if ((c == 'C' && second.character == 'R') || (c == 'c' && second.character == 'r')
            || (c == 'D' && second.character == 'B') || (c == 'd' && second.character == 'b')) {
            hasSign = true;
            if (--second.count == 0)
                items.erase(items.begin() + static_cast<std::ptrdiff_t>(i) + 1);
        }
    }
}

// False when the symbol can't stand there.
bool NumberPicture::add(char32_t symbol, std::size_t count)
{
    const bool hasDigits = integerDigits + fractionDigits > 0;
    switch (symbol) {
    case '(':
        // Parentheses enclose the digits: this one must come before them, its partner after them.
        if (count > 1 || isOpen_ || hasDigits)
            return false;
        isOpen_ = true;
        return true;
    case ')':
        if (count > 1 || !isOpen_ || isClosed_ || !hasDigits)
            return false;
        isClosed_ = hasSign = true;
        return true;
    case '.':
    case 'V':
    case 'v':
        // The three kinds share one field, so a second point of whatever kind fails.
        if (count > 1 || radix)
            return false;
        radix = symbol;
        return true;
    case 'E':
        if (count > 1 || hasExponent || !hasDigits)
            return false;
        hasExponent = true;
        return true;
    case 'S':
    case 's':
        hasSign = true;
        return true;
    case '%':
        hasPercent = true;
        return true;
    case '8':
    case '9':
    case 'Z':
    case 'z':
        return addDigits(symbol, count);
    default:
        return true;
    }
}

bool NumberPicture::addDigits(char32_t symbol, std::size_t count)
{
    if (isClosed_)
        return false;
    // A single other digit symbol clears this for good.
    hidesZero &= symbol == 'z';
    if (!radix) {
        integerDigits += count;
        return true;
    }
    const bool isFirst = fractionDigits == 0;
    // The first decimal sets the flag and later ones can just clear it, so "z9" and "9z" both give
    // false.
    hidesFraction = symbol == 'z' && (isFirst || hidesFraction);
    // Without a point that can be left out, decimals need their places.
    keepsFraction = symbol == '8' && (isFirst || keepsFraction) && radix == '.';
    fractionDigits += count;
    return true;
}
