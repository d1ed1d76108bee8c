/*
 * Checks the order in which placeCaptions leaves headings and labelled fields that stand in two
 * blocks beside each other. The helper builds a page from words and places, has it arranged and
 * gives back its texts in their new order.
 */
#include "pellumo/app/words/described_captions.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace pellumo {
namespace {

using Desc = AccessibleObjectDesc;

// Fields have their caption right before them, and its place.
std::string tell(const std::vector<std::pair<std::string, DeviceRect>>& parts)
{
    view::AccessibleItem page;
    page.role = Desc::page;
    for (const auto& [words, place] : parts) {
        view::AccessibleItem item;
        item.role = Desc::staticText;
        item.value = words;
        item.location = place;
        page.children.push_back(item);
        // The colon marks a caption: the same item is added once more as a field, with equal
        // place. The field is left out of what is told.
        if (words.ends_with(':')) {
            item.role = Desc::editableText;
            page.children.push_back(item);
        }
    }
    placeCaptions(page);
    std::string told;
    for (const view::AccessibleItem& item : page.children)
        if (item.role == Desc::staticText)
            told += item.value + ' ';
    return told;
}

TEST(DescribedCaptions, TellBlocksBesideEachOtherOneAfterTheOther)
{
    const std::pair<std::string, DeviceRect> from{"From", {0, 0, 60, 16}},
        to{"To", {200, 0, 260, 16}}, name{"Name:", {50, 20, 190, 40}},
        street{"Street:", {50, 45, 190, 65}}, firm{"Firm:", {250, 20, 390, 40}},
        town{"Town:", {250, 45, 390, 65}}, weight{"Weight:", {80, 70, 190, 90}};
    // The blocks are 200 apart, with fields at 50 and 250. Weight begins at 80 and has no twin in
    // the other block, so it ends them and comes last.
    EXPECT_EQ(tell({from, to, name, firm, street, town, weight}),
        "From Name: Street: To Firm: Town: Weight: ");
    // The author's own order stays, and so do rows whose columns have nothing in common.
    EXPECT_EQ(tell({from, to, firm, town, name, street}), "From To Firm: Town: Name: Street: ");
    EXPECT_EQ(tell({from, to, name, firm, weight, town}), "From To Name: Firm: Weight: Town: ");
}

}
}
