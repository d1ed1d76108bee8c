#include "forms/host/tables/host_calls.h"

#include "pellumo/testing/host_test.h"

using HostCallsTest = pellumo::HostTest;

TEST_F(HostCallsTest, ErrorsEndTheCallsAndComeBackAsCodes)
{
    bool unwound = false;
    struct Witness {
        bool& seen;
        ~Witness() { seen = true; }
    };
    EXPECT_EQ(tryHost([] {}), 0);
    EXPECT_EQ(tryHost([&] {
        Witness witness{unwound};
        EXPECT_EQ(tryHost([] { raiseHostError(7); }), 7);
        raiseHostError(0x40000003);
    }),
        0x40000003);
    EXPECT_TRUE(unwound);
    EXPECT_EQ(Core.getExceptionCode(), 0x40000003) << "the code outlives its frame";
}
