#pragma once

#include <algorithm>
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

// Signs, currencies and units around the digits don't count. A text that is no amount has no marks.
inline AmountMarks FindAmountMarks(std::string_view text)
{
    constexpr std::string_view digits = "0123456789";
    constexpr std::size_t digitsOfGroup = 3;
    const std::size_t first = text.find_first_of(digits);
    if (first == text.npos)
        return {};
    std::string amount(text.substr(first, text.find_last_of(digits) + 1 - first));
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
