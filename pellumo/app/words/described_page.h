#pragma once

#include "pellumo/view/accessibility.h"
#include "pellumo/view/text_finder.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace pellumo {

// What stands on a page that its form describes itself.
struct DescribedPageTexts {
    std::vector<view::ShownText> texts;
    std::int32_t rotation = 0;
    std::function<FixedRect(const DeviceRect&)> toPage;
};

// Puts the parts of the page in the order in which people read them, as those of any other page. A
// field stays behind the caption that its form gives it, and what the form has in one group stays
// together, with what stands between its boxes.
void arrangeDescribedPage(view::AccessibleItem& page, DescribedPageTexts shown);

}
