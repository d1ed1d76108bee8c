#pragma once

#include "pellumo/api/ascii.h"

#include <concepts>
#include <cstring>
#include <string>
#include <string_view>

// Numbers and bytes as the property store keeps them: two upper-case digits a byte, numbers with
// their lowest byte first.

namespace pkg {

// A trailing odd digit counts for nothing.
std::string hexToBytes(std::string_view text);

template <std::integral Number> std::string toHex(Number value)
{
    return ::toHex({reinterpret_cast<const char*>(&value), sizeof value});
}

// A short text fills the low bytes, of a long one the rest is ignored.
template <std::integral Number> Number fromHex(std::string_view text)
{
    const std::string bytes = hexToBytes(text.substr(0, 2 * sizeof(Number)));
    Number value = 0;
    std::memcpy(&value, bytes.data(), bytes.size());
    return value;
}

}
