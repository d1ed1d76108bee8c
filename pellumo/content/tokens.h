#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace pellumo::content {

// Content streams in pieces.
struct Token {
    enum class Kind { end, integer, real, bracket, keyword, string };

    Kind kind = Kind::end;
    double number = 0;
    std::string text; // a keyword, a name with its slash, or the decoded bytes of a string
    std::size_t start = 0, finish = 0; // where it stood
};

// The next token from `position`, which moves behind it. Brackets stand alone; so do << and >>, as
// keywords. Damaged strings and numbers are read as far as they make sense.
Token readToken(std::string_view content, std::size_t& position);

}
