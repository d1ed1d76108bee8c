#pragma once

#include "system/reading/page_lines.h"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace os {

// A check box or radio button, the line that says what it is for, the question before that, and the
// head of its column where others in its row have the same words, as "yes" for each of a family.
struct BoxWords {
    std::size_t stop = 0, line = 0; // their places below
    std::optional<std::size_t> question, head = {};
};

// For who goes from box to box and hears nothing else. In a row all boxes have their words on one
// side; where these may as well be the next one's, it has none.
std::vector<BoxWords> findWordsOfBoxes(const std::vector<PageLine>& lines,
    const std::vector<std::string>& wordsOfLines, const std::vector<TabStop>& stops);

}
