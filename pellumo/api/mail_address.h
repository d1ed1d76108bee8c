#pragma once

#include <algorithm>
#include <string_view>

// Whether it is one email address, to which somebody could write.
inline bool isMailAddress(std::string_view text)
{
    const std::size_t at = text.find('@');
    return at != text.npos && at > 0 && at + 1 < text.size() && text.find('@', at + 1) == text.npos
        && std::ranges::none_of(text, [](unsigned char c) {
               return c <= ' ' || std::string_view{"<>\",;\\"}.find(c) != std::string_view::npos;
           });
}
