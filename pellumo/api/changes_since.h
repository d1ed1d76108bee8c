#pragma once

#include <string>
#include <string_view>

// Adds what has changed since somebody signed, in lines that end with a line end. `signature` is
// the quoted name of his field. Signers who have seen the same, one after the other, share one
// list.
inline void addChangesSince(
    std::string& all, const std::string& signature, const std::string& lines)
{
    if (lines.empty())
        return;
    constexpr std::string_view one = " was signed:\n", several = " were signed:\n";
    for (const std::string_view head : {one, several})
        if (const std::string last = std::string{head} + lines; all.ends_with(last)) {
            all.replace(all.size() - last.size(), last.size(), ", " + signature)
                .append(several)
                .append(lines);
            return;
        }
    all.append("since ").append(signature).append(one).append(lines);
}
