#pragma once

#include <optional>
#include <string>
#include <string_view>

// LaTeX forms name the states of buttons by texts as these stand in a file, "\376\377\000J" for
// "J". The bytes of such a text; nothing for any other name.
inline std::optional<std::string> readEscapedName(std::string_view name)
{
    if (!name.starts_with("\\376\\377"))
        return std::nullopt;
    std::string bytes;
    for (std::size_t at = 0; at < name.size(); ++at) {
        const std::string code{name[at] == '\\' ? name.substr(at + 1, 3) : std::string_view{}};
        const bool isCode
            = code.size() == 3 && code.find_first_not_of("01234567") == std::string::npos;
        bytes += isCode ? static_cast<char>(std::stoi(code, nullptr, 8)) : name[at];
        at += isCode ? code.size() : 0;
    }
    return bytes;
}
