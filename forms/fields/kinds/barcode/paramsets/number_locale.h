#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// How a locale writes numbers, in UTF-8 and always with ASCII digits. The locales are ICU's.
class NumberLocale {
public:
    NumberLocale() = default; // "C"
    // Such as "de_DE"; the empty name means "C". Nothing when there is no such locale.
    static std::optional<NumberLocale> named(std::string_view name);
    static NumberLocale ofHost(); // "C" when it has none that is known

    const std::string& name() const { return name_; }

    std::string format(std::int32_t number) const;
    std::string formatFixed(double number, int decimals) const;
    std::string formatSignificant(double number, int digits) const; // with trailing zeros

    // Nothing unless all of the text is one. White space may stand before it.
    std::optional<std::int32_t> parseInteger(std::string_view text) const;
    std::optional<double> parseReal(std::string_view text) const;
    std::optional<bool> parseBoolean(std::string_view text) const;

private:
    std::string localize(std::string number) const;
    std::optional<std::string> delocalize(std::string_view text) const;

    std::string name_ = "C";
    std::string decimalSeparator_ = ".";
    std::string groupSeparator_;
};
