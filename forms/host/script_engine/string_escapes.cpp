/*
 * Resolves escapes by eating a view of the text's UTF-16 units from the front. The helpers take
 * the view by reference and drop what they have read, so each starts where the last one stopped.
 * An escape that is malformed comes back as an empty optional, on which decode gives up the whole
 * text rather than keep the part already done.
 */
#include "forms/host/script_engine/string_escapes.h"

#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/ascii.h"

#include <optional>

namespace {

using Units = std::u16string_view;

bool skip(Units& rest, char16_t unit)
{
    const bool isThere = rest.starts_with(unit);
    rest.remove_prefix(isThere);
    return isThere;
}

std::optional<char32_t> takeHex(Units& rest, std::size_t digits)
{
    if (digits == 0 || digits > rest.size())
        return {};
    char32_t number = 0;
    for (const char16_t unit : rest.substr(0, digits)) {
        const int digit = hexDigitValue(unit);
        number = number * 16 + digit;
        // Checked after each digit, so that a long run of digits within braces cannot overflow the
        // number.
        if (digit < 0 || number > 0x10FFFF)
            return {};
    }
    rest.remove_prefix(digits);
    return number;
}

// Up to three digits, as long as they fit into a byte.
char32_t takeOctal(Units& rest)
{
    char32_t number = 0;
    // Below 32 another digit still fits: 31 * 8 + 7 is 255. So `\377` is one character, while
    // `\400` gives 32 and leaves the last 0 as plain text.
    for (int i = 0; i < 3 && number < 32 && !rest.empty() && rest[0] >= u'0' && rest[0] <= u'7';
         ++i, rest.remove_prefix(1))
        number = number * 8 + (rest[0] - u'0');
    return number;
}

// What follows a backslash.
std::optional<char32_t> takeEscape(Units& rest)
{
    if (rest.empty())
        return {};
    if (rest[0] >= u'0' && rest[0] <= u'7')
        return takeOctal(rest);
    if (skip(rest, u'x'))
        return takeHex(rest, 2);
    if (skip(rest, u'u')) {
        if (!skip(rest, u'{'))
            return takeHex(rest, 4);
        const auto character = takeHex(rest, rest.find(u'}'));
        skip(rest, u'}');
        return character;
    }
    const char16_t unit = rest[0];
    rest.remove_prefix(1);
    // The position in this list is the position in the list of control characters below. Any other
    // unit, such as a quote or a backslash, stands for itself.
    const std::size_t letter = Units{u"bfnrtv"}.find(unit);
    return letter == Units::npos ? unit : u"\b\f\n\r\t\v"[letter];
}

bool skipLineEnd(Units& rest)
{
    // The return goes first, so that a return with a line feed is dropped as one line end.
    const bool hasReturn = skip(rest, u'\r');
    return skip(rest, u'\n') || hasReturn || skip(rest, u'\u2028') || skip(rest, u'\u2029');
}

std::u16string decode(Units rest)
{
    std::u16string text;
    while (!rest.empty()) {
        if (!skip(rest, u'\\')) {
            text += rest[0];
            rest.remove_prefix(1);
        } else if (!skipLineEnd(rest)) {
            const auto character = takeEscape(rest);
            if (!character)
                return {};
            if (char16_t high, low; EncodeSurrogates(*character, high, low))
                text += {high, low};
            else
                text += static_cast<char16_t>(*character);
        }
    }
    return text;
}

}

FormString DecodeScriptStringEscapes(const FormString& text)
{
    return {"\xFE\xFF" + toBigEndian(decode(text.units())), FormString::utf16};
}
