/*
 * Swaps digits between 0 to 9 and the ten that a locale counts from its own zero, in both
 * directions. Both functions walk the text by code points and rebuild it, relying on the ten
 * digits standing in one unbroken row from that zero.
 */
#include "forms/engine/locale/plain_digits.h"

#include "pellumo/api/ascii.h"

std::optional<xqString> FromPlainDigits(
    const xqString& text, const xqLocaleFallbackList& locale, bool isNumber)
{
    const char32_t zero = locale.getZeroDigit();
    if (zero == '0' || text.view().find_first_of("0123456789") == std::string_view::npos)
        return std::nullopt;
    xqString result = xqString::getEmpty();
    bool isAfterDigit = false;
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        const bool isDigit = isASCIIDigit(c);
        if (isDigit)
            result.appendCodePoint(zero + (c - '0'));
        else if (isNumber && isAfterDigit && c == '.')
            result.append(locale.getDecimalSymbol());
        else if (isNumber && isAfterDigit && c == ',')
            result.append(locale.getGroupingSymbol());
        else if (isNumber && isAfterDigit && c == '%')
            result.append(locale.getPercentSymbol());
        else
            result.appendCodePoint(c);
        // Only the character directly before counts: in "1,5" the comma follows a digit and
        // becomes the grouping symbol, while in "1,," the second comma stays, as the first has
        // cleared the flag.
        isAfterDigit = isDigit;
    }
    return result;
}

xqString ToPlainDigits(const xqString& text, const xqLocaleFallbackList& locale)
{
    const char32_t zero = locale.getZeroDigit();
    if (zero == '0')
        return text;
    xqString result = xqString::getEmpty();
    for (std::size_t position = 0; position < text.length();) {
        const char32_t c = text.nextCodePoint(position);
        result.appendCodePoint(c >= zero && c < zero + 10 ? c - zero + '0' : c);
    }
    return result;
}
