#include "forms/host/tables/host_calls.h"

#include "forms/host/tables/chained_exception.h"
#include "forms/host/tables/host_callback.h"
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

TEST_F(HostCallsTest, NothingButAHostErrorLeavesACallback)
{
    const std::pair<void (*)(), std::int32_t> cases[] = {
        {makeCallback(+[] {}), 0},
        {makeCallback(+[] { raiseHostError(7); }), 7},
        {makeCallback(+[] { throw std::bad_alloc{}; }), errOutOfMemory},
        {hostCallback<[] {
             throw ASUtil::CErr{1, "", 0};
         }>(),
            errGeneral},
    };
    for (const auto& [callback, code] : cases)
        EXPECT_EQ(pellumo::catchError(callback), code);

    const auto twice = +[](int number) { return 2 * number; };
    EXPECT_EQ(makeCallback(twice)(21), 42);
    EXPECT_EQ(makeCallback(twice), makeCallback(twice)) << "the host finds listeners by address";
}
