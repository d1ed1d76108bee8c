#include "pellumo/ui/terminal.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

namespace pellumo::ui {
namespace {

// The length of the control character that the text begins with, in bytes; else 0.
std::size_t controlLength(std::string_view text)
{
    const auto first = static_cast<unsigned char>(text[0]);
    if (first < ' ' || first == 0x7F)
        return 1;
    const auto second = static_cast<unsigned char>(text.size() > 1 ? text[1] : 0);
    return first == 0xC2 && second >= 0x80 && second < 0xA0 ? 2 : 0; // U+0080 to U+009F
}

// Nobody reads a text of megabytes, and what is to be done often stands at the end.
std::string withoutMiddle(const std::string& text)
{
    constexpr std::size_t longest = 100'000, longestEnd = 1000;
    if (text.size() <= longest)
        return text;
    const auto isWithinCharacter = [&](std::size_t at) { return (text[at] & 0xC0) == 0x80; };
    std::size_t left = longest - longestEnd, right = text.size() - longestEnd;
    while (left > 0 && isWithinCharacter(left))
        --left;
    while (isWithinCharacter(right))
        ++right;
    return text.substr(0, left) + " ... " + text.substr(right);
}

}

std::string escapeControls(std::string_view text)
{
    // Overrides write a number backwards; other marks of direction belong to the texts of people.
    constexpr std::string_view overrides[][2] = {{"\u202D", "\\u202D"}, {"\u202E", "\\u202E"}};
    std::string shown;
    while (!text.empty()) {
        const auto* const override = std::ranges::find_if(
            overrides, [&](const auto& each) { return text.starts_with(each[0]); });
        if (override != std::end(overrides)) {
            shown += (*override)[1];
            text.remove_prefix((*override)[0].size());
            continue;
        }
        std::size_t length = text.starts_with("\r\n") ? 2 : controlLength(text);
        if (text[0] == '\r' || text[0] == '\n') {
            shown += '\n';
        } else if (length && text[0] != '\t') {
            char escape[8];
            std::snprintf(
                escape, sizeof escape, "\\x%02X", static_cast<unsigned char>(text[length - 1]));
            shown += escape;
        } else {
            length = 1;
            shown += text[0];
        }
        text.remove_prefix(length);
    }
    return shown;
}

void tellPerson(const std::string& text)
{
    std::string lines;
    for (const char c : escapeControls(withoutMiddle(text)))
        lines += c == '\n' ? "\n    " : std::string{c};
    std::fprintf(stderr, "pellumo: %s\n", lines.c_str());
}

}
