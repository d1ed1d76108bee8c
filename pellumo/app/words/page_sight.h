#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/view/text_finder.h"

#include <cstdint>
#include <string>
#include <vector>

namespace pellumo {

// "3.", "b)" or a bullet.
bool isItemNumber(const std::string& text);

// How people see a page: upright, and here also turned round where they read it from the right.
class PageSight {
public:
    // The places of the stops are in page space, as those of the texts are.
    PageSight(const std::vector<view::ShownText>& texts, const std::vector<TabStop>& stops,
        std::int32_t rotation);

    bool isFromRight() const { return isFromRight_; }
    FixedRect turn(const FixedRect& place) const;
    // Turns the stops, too. The number of a list's item, which may stand apart, goes to its text.
    PageTexts see(const std::vector<view::ShownText>& texts, std::vector<TabStop>& stops) const;

private:
    std::int32_t rotation_;
    bool isFromRight_;
};

}
