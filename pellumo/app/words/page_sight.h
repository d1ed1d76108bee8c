#pragma once

#include "pellumo/view/text_finder.h"
#include "system/reading/field_tables.h"

#include <cstdint>
#include <string>
#include <vector>

namespace pellumo {

// How people see a page: upright, and here also turned round where they read it from the right.
class PageSight {
public:
    // The places of the stops are in page space, as those of the texts are.
    PageSight(const std::vector<view::ShownText>& texts, const std::vector<os::TabStop>& stops,
        std::int32_t rotation);

    bool isFromRight() const { return isFromRight_; }
    FixedRect turn(const FixedRect& place) const;
    // Turns the stops, too. The number of a list's item, which may stand apart, goes to its text.
    os::PageTexts see(
        const std::vector<view::ShownText>& texts, std::vector<os::TabStop>& stops) const;

private:
    std::int32_t rotation_;
    bool isFromRight_;
};

}
