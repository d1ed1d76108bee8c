#pragma once

#include <charconv>
#include <cmath>
#include <optional>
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
inline bool isSameValue(std::string_view one, std::string_view other)
{
    const std::optional<double> first = readNumericText(one), second = readNumericText(other);
    return one == other
        || (first && second && std::abs(*first - *second) <= 1e-9 * std::abs(*first));
}
