#include "pellumo/testing/host_test.h"

#include "pellumo/core/atoms.h"

using CoreTest = pellumo::HostTest;

TEST_F(CoreTest, TheInnermostFrameHandlesAnErrorAndStaysUntilItIsPopped)
{
    struct Inner { };
    struct Outer { };
    Core.pushExceptionFrame(nullptr, [] { throw Outer{}; });
    Core.pushExceptionFrame(nullptr, [] { throw Inner{}; });
    EXPECT_THROW(Core.raiseError(errGeneral), Inner);
    EXPECT_THROW(Cos.getInteger(Cos.getNullObject()), Inner) << "through the host's own code";
    Core.popExceptionFrame();
    EXPECT_EQ(Core.getExceptionCode(), errBadParameter);
    EXPECT_THROW(Core.raiseError(errGeneral), Outer);
    Core.popExceptionFrame();
    EXPECT_EQ(Core.getExceptionCode(), errGeneral);
}

TEST_F(CoreTest, AFullTableOfAtomsRaises)
{
    const Atom known = Core.atomFromString("known");
    const auto fill = [&] {
        const std::int32_t code = pellumo::catchError([] {
            for (int i = 0; i <= 0xFFFF; ++i)
                pellumo::internAtom("filler " + std::to_string(i));
        });
        const bool isSound = code == errOutOfMemory && Core.atomFromString("known") == known
            && Core.findAtom("filler 65535") == Atom::none;
        std::_Exit(isSound ? 0 : 1);
    };
    EXPECT_EXIT(fill(), testing::ExitedWithCode(0), ""); // the atoms of this process stay
}
