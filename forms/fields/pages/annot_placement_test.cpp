/*
 * Maps one rectangle from an upright page to pages with another crop box or rotation, and back
 * again.
 */
#include "forms/fields/pages/annot_placement.h"

#include <gtest/gtest.h>

TEST(AnnotPlacementTest, ARectangleKeepsItsPlaceOnScreen)
{
    // Takes the edges in the order of a PDF rectangle, while FixedRect has the top before the
    // right and the bottom.
    const auto rect = [](int left, int bottom, int right, int top) {
        return FixedRect{
            fixedFromInt(left), fixedFromInt(top), fixedFromInt(right), fixedFromInt(bottom)};
    };
    // 10 from the left and 20 from the top, 30 wide and 5 high
    const ShownPage upright{rect(0, 0, 100, 200), 0};
    const FixedRect onUpright = rect(10, 175, 40, 180);
    for (const auto& [page, expected] : std::initializer_list<std::pair<ShownPage, FixedRect>>{
             {upright, onUpright},
             {{rect(50, 50, 100, 100), 0}, rect(60, 75, 90, 80)},
             {{rect(0, 0, 100, 200), 90}, rect(20, 10, 25, 40)},
             {{rect(0, 0, 100, 200), 180}, rect(60, 20, 90, 25)},
             {{rect(0, 0, 100, 200), 270}, rect(75, 160, 80, 190)},
         }) {
        EXPECT_EQ(MapAnnotRectBetweenPages(upright, page, onUpright), expected) << page.rotation;
        // The way back puts each rotation through toShown as well, which the way there uses only
        // for the upright page.
        EXPECT_EQ(MapAnnotRectBetweenPages(page, upright, expected), onUpright) << page.rotation;
    }
}
