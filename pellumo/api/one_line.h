#pragma once

#include <string>
#include <string_view>

// "changed, since "seal" was signed: "name" was "Ann" and is "Bob"; ..." of a remark that has a
// line for each of these: one in a list of many files.
inline std::string inOneLine(std::string_view remark)
{
    std::string line;
    for (const char letter : remark)
        if (letter != '\n')
            line += letter;
        else
            line += line.ends_with(':') ? " " : "; ";
    return line;
}
