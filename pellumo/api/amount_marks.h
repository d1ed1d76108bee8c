#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <string>
#include <string_view>

// How a text writes an amount: either "." or "," stands before the decimals, and the other one
// between groups of three.
struct AmountMarks {
    char decimal
        = 0; // the mark that this person has before decimals; 0 where the text doesn't tell
    char open = 0; // the only mark of "1.250", which stands before three decimals or between groups
};

// Whether this follows the digits of "1.250,-", whose comma stands before the decimals.
inline bool HasDashForCents(std::string_view rest)
{
    if (!rest.starts_with('.') && !rest.starts_with(','))
        return false;
    rest.remove_prefix(rest.substr(1).starts_with(' ') ? 2 : 1);
    return std::ranges::any_of(std::array<std::string_view, 4>{"-", "\u2013", "\u2014", "\u2212"},
        [&](std::string_view dash) { return rest.starts_with(dash); });
}

// Signs, currencies and units around the digits don't count. A text that is no amount has no marks.
inline AmountMarks FindAmountMarks(std::string_view text)
{
    constexpr std::string_view digits = "0123456789";
    constexpr std::size_t digitsOfGroup = 3;
    const std::size_t first = text.find_first_of(digits);
    if (first == text.npos)
        return {};
    const std::size_t end = text.find_last_of(digits) + 1;
    std::string amount(text.substr(first, end - first));
    if (HasDashForCents(text.substr(end)))
        amount.append(1, text[end]).append("00");
    std::erase_if(amount, [](char each) { return each == ' ' || each == '\''; });
    const std::size_t last = amount.find_last_of(".,");
    if (last == amount.npos || amount.find_first_not_of("0123456789.,") != amount.npos)
        return {};

    const char mark = amount[last], other = mark == '.' ? ',' : '.';
    const auto isGrouped = [&](char group, std::size_t end) {
        std::size_t from = amount.find(group);
        if (from > digitsOfGroup || amount.front() == '0')
            return false;
        for (std::size_t to = 0; from < end; from = to) {
            to = std::min(amount.find(group, from + 1), end);
            if (to - from - 1 != digitsOfGroup)
                return false;
        }
        return true;
    };
    const bool isAlone = amount.find(mark) == last;
    if (amount.find(other) != amount.npos)
        return isAlone && isGrouped(other, last) ? AmountMarks{.decimal = mark} : AmountMarks{};
    if (!isGrouped(mark, amount.size()))
        return isAlone ? AmountMarks{.decimal = mark} : AmountMarks{};
    return isAlone ? AmountMarks{.open = mark} : AmountMarks{.decimal = other};
}
