#pragma once

#include "system/reading/page_reading.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace os {

// What a check box or radio button is called by the words beside it, or by those of its row and
// column; empty where nothing tells, and for other stops.
struct BoxName {
    std::string question, answer;
    std::optional<std::size_t> line; // that has the answer beside it

    std::string getWhole() const;
};

// In the order of the stops. A line of the page may be one of a paragraph, which is told whole.
std::vector<BoxName> findNamesOfBoxes(const PageTexts& texts, const ReadPage& read,
    const std::vector<TabStop>& stops, const std::function<std::string(std::size_t)>& getParagraph);

}
