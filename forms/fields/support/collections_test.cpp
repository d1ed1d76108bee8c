#include "forms/fields/support/object_data.h"
#include "forms/fields/support/pointer_list.h"

#include <gtest/gtest.h>

TEST(PointerListTest, ItsMakerPlacesTheItems)
{
    PointerList<const char> plain;
    PointerList<const char> reversed{[](const auto&, const char*) { return 0; }};
    const char letters[] = "ab";
    for (const char* letter : {letters, letters + 1}) {
        plain.insert(letter);
        EXPECT_EQ(reversed.insert(letter), 0);
    }
    EXPECT_EQ(plain.at(0), letters);
    EXPECT_EQ(reversed.at(0), letters + 1);
    EXPECT_EQ(reversed.at(2), nullptr);
}

TEST(ObjectDataTest, OneOwnerHasDataUnderSeveralNames)
{
    constexpr Atom a{1}, b{2};
    int owner = 0;
    SetObjectData(&owner, a, a, "first");
    SetObjectData(&owner, a, a, std::string_view{"\0second", 7});
    SetObjectData(&owner, a, b, "other");
    EXPECT_EQ(GetObjectData(&owner, a, a)->size(), 7);
    EXPECT_TRUE(RemoveObjectData(&owner, a, a));
    EXPECT_FALSE(RemoveObjectData(&owner, a, a));
    EXPECT_EQ(GetObjectData(&owner, a, a), nullptr);
    EXPECT_EQ(*GetObjectData(&owner, a, b), "other");
}
