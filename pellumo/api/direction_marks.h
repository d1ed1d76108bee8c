#pragma once

#include <string>
#include <string_view>

// The text in UTF-8 with the marks that turn its direction shown as "\u202E": in an address or the
// name of a file they would hide where it leads. Texts that people write need them as they are.
inline std::string escapeDirectionMarks(std::string_view text)
{
    constexpr std::string_view marks[][2] = {{"\u061C", "\\u061C"}, {"\u200E", "\\u200E"},
        {"\u200F", "\\u200F"}, {"\u202A", "\\u202A"}, {"\u202B", "\\u202B"}, {"\u202C", "\\u202C"},
        {"\u202D", "\\u202D"}, {"\u202E", "\\u202E"}, {"\u2066", "\\u2066"}, {"\u2067", "\\u2067"},
        {"\u2068", "\\u2068"}, {"\u2069", "\\u2069"}};
    std::string shown{text};
    for (const auto& [mark, escape] : marks)
        for (std::size_t at = 0; (at = shown.find(mark, at)) != shown.npos; at += escape.size())
            shown.replace(at, mark.size(), escape);
    return shown;
}
