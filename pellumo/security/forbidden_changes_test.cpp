/*
 * Checks how addChangesSince joins signatures: neighbours with the same lines share one heading in
 * the plural, one without lines is left out, and other lines begin a new group.
 */
#include "pellumo/api/changes_since.h"

#include <gtest/gtest.h>
#include <initializer_list>
#include <string>
#include <utility>

TEST(ForbiddenChanges, AreToldOnceForAllWhoHaveSignedTheSame)
{
    std::string all;
    for (const auto& [signature, lines] :
        std::initializer_list<std::pair<const char*, const char*>>{
            {"\"a\"", "x\n"}, {"\"b\"", "x\n"}, {"\"c\"", "x\n"}, {"\"d\"", ""}, {"\"e\"", "y\n"}})
        addChangesSince(all, signature, lines);
    EXPECT_EQ(all, "since \"a\", \"b\", \"c\" were signed:\nx\nsince \"e\" was signed:\ny\n");
}
