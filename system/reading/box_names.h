#pragma once

#include "system/reading/page_reading.h"

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

namespace os {

// What each check box or radio button is called by the words beside it, or by those of its row and
// column, with the question that it answers; empty where nothing tells, and for other stops. A line
// of the page may be one of a paragraph, which is told whole.
std::vector<std::string> findNamesOfBoxes(const PageTexts& texts, const ReadPage& read,
    const std::vector<TabStop>& stops, const std::function<std::string(std::size_t)>& getParagraph);

}
