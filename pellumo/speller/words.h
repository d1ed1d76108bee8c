#pragma once

#include <optional>
#include <string_view>

namespace pellumo::speller {

struct WordSpan {
    std::size_t start = 0;
    std::size_t end = 0;

    std::u16string_view in(std::u16string_view text) const
    {
        return text.substr(start, end - start);
    }
};

// The first word from that offset on: letters and digits, and the apostrophes between them.
// Addresses of mail, the web and files hold no words, and ideographs are no letters.
std::optional<WordSpan> nextWord(std::u16string_view text, std::size_t from);

// From the first letter or digit to the last one; empty when there is none.
WordSpan trimToWord(std::u16string_view text);

}
