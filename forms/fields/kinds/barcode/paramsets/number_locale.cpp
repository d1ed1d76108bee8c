/*
 * Writes numbers the way a locale does and reads such text back, with the separators taken from
 * ICU. The format methods make the plain "C" text and send it through localize; parseInteger and
 * parseReal go the other way, through delocalize and then parseWhole. Both directions rest on the
 * same two separators, so a text has to be read under the locale that wrote it.
 */
#include "forms/fields/kinds/barcode/paramsets/number_locale.h"

#include "pellumo/api/pelu_view.h"

#include <unicode/dcfmtsym.h>
#include <unicode/ures.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

constexpr std::string_view decimalDigits = "0123456789";

bool exists(const std::string& name)
{
    const auto isPlain = [](unsigned char c) { return std::isalnum(c) || c == '_'; };
    if (name.empty() || name.size() >= ULOC_FULLNAME_CAPACITY
        || !std::ranges::all_of(name, isPlain))
        return false;
    UErrorCode status = U_ZERO_ERROR;
    ures_close(ures_open(nullptr, name.c_str(), &status));
    // ICU falls back instead of failing when it has no data for a name. Coming down to the default
    // locale or the root gives U_USING_DEFAULT_WARNING and is refused, while going from a region
    // to its language is accepted.
    return U_SUCCESS(status) && status != U_USING_DEFAULT_WARNING;
}

std::string toChars(double number, std::chars_format format, int precision)
{
    char text[400];
    return {text, std::to_chars(text, std::end(text), number, format, precision).ptr};
}

std::string_view skipSpace(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

bool take(std::string_view& text, std::string_view start)
{
    // An empty separator must not match. Otherwise in "C" the text 12 would seem to be followed by
    // a group separator and an empty group, and delocalize would refuse it.
    const bool isThere = !start.empty() && text.starts_with(start);
    text.remove_prefix(isThere ? start.size() : 0);
    return isThere;
}

std::string_view takeDigits(std::string_view& text)
{
    const std::string_view digits = text.substr(0, text.find_first_not_of(decimalDigits));
    text.remove_prefix(digits.size());
    return digits;
}

template <class Number> std::optional<Number> parseWhole(const std::optional<std::string>& text)
{
    if (!text)
        return std::nullopt;
    Number number{};
    const char* end = text->data() + text->size();
    const auto [rest, error] = std::from_chars(text->data(), end, number);
    return error == std::errc{} && rest == end ? std::optional{number} : std::nullopt;
}

}

std::optional<NumberLocale> NumberLocale::named(std::string_view name)
{
    std::string id{name.substr(0, name.find_first_of(".@"))}; // without its character set
    std::ranges::replace(id, '-', '_');
    if (name.empty() || id == "C" || id == "POSIX")
        return NumberLocale{};
    if (!exists(id))
        return std::nullopt;
    UErrorCode status = U_ZERO_ERROR;
    // The keyword asks for the symbols that go with Latin digits, since localize and delocalize
    // handle ASCII digits only.
    const icu::DecimalFormatSymbols symbols{icu::Locale{(id + "@numbers=latn").c_str()}, status};
    if (U_FAILURE(status))
        return std::nullopt;
    NumberLocale locale;
    locale.name_ = name;
    // toUTF8String appends, so the default point has to go first; groupSeparator_ is empty
    // already.
    locale.decimalSeparator_.clear();
    symbols.getSymbol(symbols.kDecimalSeparatorSymbol).toUTF8String(locale.decimalSeparator_);
    symbols.getSymbol(symbols.kGroupingSeparatorSymbol).toUTF8String(locale.groupSeparator_);
    return locale;
}

NumberLocale NumberLocale::ofHost()
{
    LocaleQuery query;
    return named(PeluView.getLocaleName(&query) ? query.name : "").value_or(NumberLocale{});
}

std::string NumberLocale::format(std::int32_t number) const
{
    return localize(std::to_string(number));
}

std::string NumberLocale::formatFixed(double number, int decimals) const
{
    return localize(toChars(number, std::chars_format::fixed, decimals));
}

std::string NumberLocale::formatSignificant(double number, int digits) const
{
    // The exponent is taken after rounding, as rounding can raise it: 9.999 with 3 digits gives
    // 1.00e+01, so the exponent is 1, one decimal is left and the text is 10.0.
    const std::string scientific = toChars(number, std::chars_format::scientific, digits - 1);
    if (!std::isfinite(number))
        return scientific;
    const int exponent = std::stoi(scientific.substr(scientific.find('e') + 1));
    if (exponent < -4 || exponent >= digits)
        return localize(scientific);
    // With no decimals left the separator is still added, so that the text doesn't read back as an
    // integer.
    const int decimals = digits - 1 - exponent;
    return formatFixed(number, decimals) + (decimals == 0 ? decimalSeparator_ : "");
}

std::string NumberLocale::localize(std::string number) const
{
    const std::size_t start = number.starts_with('-');
    std::size_t end = std::min(number.find_first_not_of(decimalDigits, start), number.size());
    if (number[end] == '.')
        number.replace(end, 1, decimalSeparator_);
    // Groups are inserted from the right, so that the places still to come don't shift. In "de_DE"
    // -1234567.5 has its comma by now, then gets points before 567 and before 234, and ends as
    // -1.234.567,5.
    while (end > start + 3)
        number.insert(end -= 3, groupSeparator_);
    return number;
}

// The text as "C" has it; nothing when it doesn't start as a number of this locale does.
std::optional<std::string> NumberLocale::delocalize(std::string_view text) const
{
    text = skipSpace(text);
    std::string number = !take(text, "+") && take(text, "-") ? "-" : "";
    std::string_view group = takeDigits(text);
    number += group;
    bool isGrouped = false;
    // A group of more than three digits ends the grouping, and the last group must have exactly
    // three. In "de_DE" 1.234,5 becomes 1234.5, while 1.23 is refused rather than read as 123.
    for (; !group.empty() && group.size() <= 3 && take(text, groupSeparator_); isGrouped = true)
        number += group = takeDigits(text);
    if (isGrouped && group.size() != 3)
        return std::nullopt;
    if (take(text, decimalSeparator_))
        number.append(".").append(takeDigits(text));
    if (!text.empty() && text.front() != 'e' && text.front() != 'E')
        return std::nullopt;
    return number.append(text);
}

std::optional<std::int32_t> NumberLocale::parseInteger(std::string_view text) const
{
    return parseWhole<std::int32_t>(delocalize(text));
}

std::optional<double> NumberLocale::parseReal(std::string_view text) const
{
    return parseWhole<double>(delocalize(text));
}

std::optional<bool> NumberLocale::parseBoolean(std::string_view text) const
{
    text = skipSpace(text);
    return text == "true" || text == "false" ? std::optional{text == "true"} : std::nullopt;
}
