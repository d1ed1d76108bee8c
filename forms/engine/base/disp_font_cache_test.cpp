/*
 * Checks that an equal font and scales give the same wrapper, and that a different key gives
 * another.
 */
#include "forms/engine/base/disp_font_cache.h"

#include <gtest/gtest.h>

TEST(DispFontCache, KeepsOneWrapperForEachFontAndItsScales)
{
    // Two distinct addresses are enough here, as the cache compares fonts by pointer.
    int fonts[2];
    auto* a = reinterpret_cast<xqFontItem*>(&fonts[0]);
    auto* b = reinterpret_cast<xqFontItem*>(&fonts[1]);
    xqTextDispFontCache cache;
    const xqTextDispFontWrapper* first = &cache.getWrapper(a, 1, 2);
    EXPECT_EQ(&cache.getWrapper(a, 1, 2), first);
    for (const auto* other : {&cache.getWrapper(b, 1, 2), &cache.getWrapper(a, 2, 2),
             &cache.getWrapper(a, 1, 1), &cache.getWrapper(nullptr)})
        EXPECT_NE(other, first);
    // Asked again after four other entries came in: the nodes of a map don't move, so the address
    // still holds.
    EXPECT_EQ(&cache.getWrapper(a, 1, 2), first);
    EXPECT_EQ(first->getFont(), a);
    EXPECT_EQ(first->getVerticalScale(), 2);
}
