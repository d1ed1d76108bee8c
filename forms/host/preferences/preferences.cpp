/*
 * Stores several values in one string preference and reads them back. WritePref turns each value
 * into a token and joins them with blanks: true, 5 and "ab" become "Y 5 ab". ReadPref takes the
 * tokens apart again, guided by a format with one letter for each value, so writer and reader have
 * to agree on order and types.
 */
#include "forms/host/preferences/preferences.h"

#include "forms/host/values/host_memory.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <string>
#include <string_view>

namespace {

constexpr std::string_view mark = "\xFE\xFF";
constexpr const char* separators = " ,";

std::string fullKey(const char* key, int index)
{
    // An index is added to the key, so "Item" and 3 give "Item3"; a negative one adds nothing.
    // Keys end at 31 characters, so the name must leave room for the digits.
    return (index < 0 ? key : key + std::to_string(index)).substr(0, 31);
}

struct TokenWriter {
    std::string operator()(bool value) const { return value ? "Y" : "N"; }
    std::string operator()(std::int32_t value) const { return std::to_string(value); }
    std::string operator()(double value) const
    {
        char digits[32];
        // The number passes through the host's fixed type, which limits its range and precision.
        PeluSupport.fixedToString(PeluSupport.floatToFixed(value), digits, sizeof digits, 9);
        return digits;
    }
    // Text that could not be told from several tokens is written like Unicode: the mark and four
    // digits for each unit.
    std::string operator()(const FormString& value) const
    {
        // Empty text gets the mark alone, since a token of no length would be lost between the
        // blanks.
        const std::string_view text = value.bytes();
        if (value.kind() != FormString::utf16 && !text.empty()
            && text.find_first_of(separators) == text.npos)
            return std::string(text);
        std::string token(mark);
        // "a b" becomes the mark and 006100200062, which contains no separator.
        for (const char16_t unit : value.units())
            token += FormatString("%04x", unit);
        return token;
    }
};

FormString readString(std::string_view token)
{
    if (!token.starts_with(mark))
        return FormString::plain(token);
    std::u16string units;
    // A rest of fewer than four digits is ignored.
    for (token.remove_prefix(mark.size()); token.size() >= 4; token.remove_prefix(4))
        units += static_cast<char16_t>(
            std::strtoul(std::string(token.substr(0, 4)).c_str(), nullptr, 16));
    return FormString(std::string(mark) + toBigEndian(units), FormString::utf16);
}

}

void WritePref(
    const char* section, const char* key, std::initializer_list<PrefValue> values, int index)
{
    std::string text;
    for (const PrefValue& value : values)
        text.append(text.empty() ? "" : " ").append(std::visit(TokenWriter(), value));
    // When Unicode comes first, the host takes all of it for UTF-16, which ends with a zero unit.
    auto* copy = static_cast<char*>(AllocZeroedOrRaise(1, text.size() + 3));
    text.copy(copy, text.size());
    PeluViewUserInterface.setStringPref(section, fullKey(key, index).c_str(), copy);
}

std::vector<PrefValue> ReadPref(const char* section, const char* key, const char* format, int index)
{
    const HostMemory<char> stored(PeluView.getStringPref(section, fullKey(key, index).c_str()));
    std::string_view rest = stored ? stored.get() : "";
    std::vector<PrefValue> values;
    // The shorter of the two ends the loop, so the result may have fewer values than the format
    // has letters. Callers must check its size; a missing preference gives an empty list.
    for (; *format && !rest.empty(); ++format) {
        const std::string_view token = rest.substr(0, rest.find_first_of(separators));
        switch (*format) {
        case 'b':
            values.push_back(token.starts_with('Y'));
            break;
        case 'd':
        case 'l':
            values.push_back(ParseInt(token));
            break;
        case 'x':
        case 'f':
            values.push_back(ParseDouble(token));
            break;
        case 's': // the last string may have blanks
            // With the format "ds", the text "5 a b" gives 5 and "a b". A marked string ends at
            // its token, as its blanks are written as digits.
            values.push_back(readString(format[1] || rest.starts_with(mark) ? token : rest));
            break;
        default:
            // A letter that is not known is passed over and uses up no token.
            continue;
        }
        rest.remove_prefix(token.size());
        // A run of separators counts as one, so "1, 2" is two tokens. At the end of the text none
        // is found, and the minimum keeps the step within what is left.
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
    }
    return values;
}
