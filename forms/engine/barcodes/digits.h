#pragma once

#include <string_view>
#include <utility>

// The digit that brings the sum to a multiple of ten. The two weights take turns, from the left.
inline char32_t GetCheckDigit(std::u32string_view digits, unsigned weight, unsigned nextWeight)
{
    unsigned sum = 0;
    for (const char32_t digit : digits) {
        sum = (sum + (digit - '0') * weight) % 10;
        std::swap(weight, nextWeight);
    }
    return '0' + (10 - sum) % 10;
}
