#pragma once

#include "forms/engine/base/xq_string.h"

#include <vector>

// All the words that takeWord would give. Taking them one by one from a text of its own moves the
// rest each time, and the texts of files may have millions.
inline std::vector<xqString> SplitIntoWords(const xqString& text)
{
    std::vector<xqString> words;
    for (xqString rest = xqString::borrow(text); const auto word = rest.takeWord();)
        words.emplace_back(xqString::getEmpty()).append(word->view()); // it may be borrowed too
    return words;
}
