#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// The number that the whole text is, written with a decimal point; nothing for any other text, and
// for what is infinite.
inline std::optional<double> readNumericText(
    std::string_view text, std::chars_format format = std::chars_format::general)
{
    double number = 0;
    const char* const end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number, format);
    return error == std::errc{} && rest == end && std::isfinite(number) ? std::optional{number}
                                                                        : std::nullopt;
}

// Whether two values say the same: "12.5" and "12.50" do, and so do those that were rounded alike.
// Of whole numbers, all digits count, also where there are more than a double keeps, and so do the
// cents of millions.
inline bool isSameValue(std::string_view one, std::string_view other)
{
    const auto isWhole = [](std::string_view text) {
        return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
    };
    const auto withoutZeros = [](std::string_view text) {
        return text.substr(std::min(text.find_first_not_of('0'), text.size()));
    };
    if (one == other || (isWhole(one) && isWhole(other)))
        return withoutZeros(one) == withoutZeros(other);
    const auto isResult = [](std::string_view text) {
        constexpr std::size_t decimalsOfMoney = 4;
        const std::size_t point = std::min(text.find('.'), text.size());
        return text.size() > point + 1 + decimalsOfMoney || text.find('e') != text.npos;
    };
    const double tolerance = isResult(one) || isResult(other) ? 1e-9 : 0;
    const std::optional<double> first = readNumericText(one), second = readNumericText(other);
    return first && second && std::abs(*first - *second) <= tolerance * std::abs(*first);
}

// Whether there is any number but 0, as in an amount or a date.
inline bool saysAmount(std::string_view text)
{
    return text.find_first_of("123456789") != text.npos;
}

// And nobody is to complete it, as "+43 " and "Vienna, __.__.2027".
inline bool saysWholeAmount(std::string_view text)
{
    return saysAmount(text) && !text.ends_with(' ') && text.find("__") == text.npos;
}

// "1222.00" for "EUR 1,222.00", as it is read with that decimal sign.
inline std::string amountIn(std::string_view text, char decimalSign)
{
    const std::size_t first = text.find_first_of("-(0123456789"),
                      last = text.find_last_of(")0123456789");
    std::string amount;
    for (std::size_t i = first; i <= last && last != text.npos; ++i)
        if (text[i] == decimalSign)
            amount += '.';
        else if (text[i] != '.' && text[i] != ',' && text[i] != '\'')
            amount += text[i];
    return amount;
}

// Whether who has that decimal sign reads the number there, however it was rounded. Nothing where
// he reads none.
inline std::optional<bool> showsNumber(double number, std::string_view shown, char decimalSign)
{
    const double meant = std::abs(number) * (shown.find('%') == shown.npos ? 1 : 100);
    const std::string amount = amountIn(shown, decimalSign);
    const std::optional<double> read = readNumericText(amount);
    const std::size_t point = amount.find('.');
    const double decimals
        = point == amount.npos ? 0 : static_cast<double>(amount.size() - point - 1);
    return read ? std::optional{std::abs(std::abs(*read) - meant) <= 0.51 * std::pow(10, -decimals)}
                : std::nullopt;
}

// Whether people read another number there than the value is.
inline bool showsOtherNumber(std::string_view value, std::string_view shown)
{
    const std::optional<double> number = readNumericText(value);
    const auto withPoint = showsNumber(number.value_or(0), shown, '.'),
               withComma = showsNumber(number.value_or(0), shown, ',');
    return number && (withPoint || withComma) && !withPoint.value_or(false)
        && !withComma.value_or(false);
}
