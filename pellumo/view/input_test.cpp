/*
 * Drives a shown document with clicks, raw input events, keys and idle time, and checks which
 * handlers run and in what order. The tests open pages with named annotations and compare what the
 * fixture has logged as enter, click and exit. An entry in `when` runs a test's own code inside
 * such a handler, which is how the harder cases arise: polling, closing, removing and raising in
 * the middle of a call.
 */
#include "pellumo/view/view_fixture.h"

#include <gmock/gmock.h>

namespace pellumo::view {
namespace {

using ::testing::ElementsAre;

using InputTest = ViewTest;

TEST_F(InputTest, ThePointerEntersClicksAndLeaves)
{
    // Both lie on one page. The clicks at x 15 and 45 hit a and b; the one at y 5 hits neither and
    // so only makes the pointer leave b.
    open({{"a", "b"}});
    click(pageView, 15, 50);
    click(pageView, 45, 50);
    click(pageView, 15, 5);
    EXPECT_THAT(
        takeLog(), ElementsAre("a enter", "a click", "a exit", "b enter", "b click", "b exit"));
}

TEST_F(InputTest, WhoeverPollsTheButtonSeesThePointerMoveUntilItsRelease)
{
    open({{"a"}});
    std::vector<std::int32_t> way;
    when["a click"] = [&] {
        // The loop runs inside the click handler, so the events queued below have to reach it
        // through the polling itself. The position read after the loop is negated to tell the
        // release from the moves.
        while (PeluView.isMouseButtonDown())
            way.push_back(PeluView.getMousePosition(pageView).x);
        way.push_back(-PeluView.getMousePosition(pageView).x);
        return true;
    };
    postInput(pageView, {InputEvent::press, 12, 50});
    postInput(pageView, {InputEvent::move, 20, 50});
    // A key between two moves neither ends the loop nor adds a position.
    postInput(pageView, {InputEvent::key, 0, 0, u'k'});
    postInput(pageView, {InputEvent::move, 90, 50});
    postInput(pageView, {InputEvent::release, 95, 50});
    runInput();
    EXPECT_THAT(way, ElementsAre(20, 90, -95));

    way.clear();
    postInput(
        pageView, {InputEvent::press, 12, 50}); // and nothing more: the loop ends all the same
    runInput();
    // Without a release the position is still that of the press, 12.
    EXPECT_THAT(way, ElementsAre(-12));
}

TEST_F(InputTest, AccessKeysAreTypedWithOptionUntilTheirHandlerGoes)
{
    open({{"a"}});
    std::u16string typed;
    const AccessKeyProc take
        = [](PageView, std::uint32_t count, const char16_t* characters, std::int16_t, void* typed) {
              static_cast<std::u16string*>(typed)->append(characters, count);
              return true;
          };
    PeluViewUserInterface.registerAccessKeyHandler(take, &typed);
    // Typed without the option key, so the handler does not get it; c comes after the handler has
    // gone. That leaves b.
    pressKey(pageView, u'a');
    pressKey(pageView, u'b', optionKey);
    PeluViewUserInterface.unregisterAccessKeyHandler(take, &typed);
    pressKey(pageView, u'c', optionKey);
    EXPECT_EQ(typed, u"b");
}

// Lets a `std::function` serve as a click procedure, which is a plain function with client data.
// The hooks share `take`, so the address of the object tells them apart, and it must stay the same
// until the hook is unregistered.
struct Hook {
    static bool take(PageView, std::int32_t, std::int32_t, std::int16_t, std::int16_t, void* hook)
    {
        return static_cast<Hook*>(hook)->called();
    }
    std::function<bool()> called;
};

TEST_F(InputTest, HooksComeFirstAndMayGoWhileTheyRun)
{
    open({{"a"}});
    std::string calls;
    Hook older{[&] { return calls += "older ", true; }};
    Hook newer;
    // Takes itself off the list during its own call and returns false, which passes the click on
    // to the older hook.
    newer.called = [&] {
        calls += "newer ";
        PeluView.unregisterClickProc(Hook::take, &newer);
        newer.called = nullptr;
        return false;
    };
    PeluView.registerClickProc(Hook::take, &older);
    PeluView.registerClickProc(Hook::take, &newer);
    click(pageView, 15, 50);
    // The hook registered last is called first. The older one returns true, and the annotation
    // gets no click.
    EXPECT_EQ(calls, "newer older ");
    EXPECT_THAT(takeLog(), ElementsAre("a enter")) << "the hook took the click";

    // Runs before `older` and removes it while the same click is still being handed round; false
    // then lets the click through to a.
    Hook remover{[&] { return PeluView.unregisterClickProc(Hook::take, &older), false; }};
    PeluView.registerClickProc(Hook::take, &remover);
    click(pageView, 15, 50);
    EXPECT_EQ(calls, "newer older ") << "one that is gone is not called any more";
    EXPECT_THAT(takeLog(), ElementsAre("a click"));
    PeluView.unregisterClickProc(Hook::take, &remover);
}

TEST_F(InputTest, HandlersMayDestroyWhatTheyWereCalledFor)
{
    open({{"a", "b"}});
    when["a click"] = [&] {
        PDPage page = model::acquirePage(document, 0);
        // Removes a during its own click. The log then has no exit for a when the pointer goes on
        // to b.
        model::removePageAnnot(page, 0);
        model::releasePage(page);
        return true;
    };
    click(pageView, 15, 50);
    click(pageView, 45, 50);
    EXPECT_THAT(takeLog(), ElementsAre("a enter", "a click", "b enter", "b click"));

    // A document that is closed meanwhile lives until the handler has returned.
    when["b click"] = [&] {
        closeDoc(shown);
        EXPECT_TRUE(PeluView.isViewDocDead(shown));
        // Inside the handler the view counts as dead, yet its document can still be reached and
        // read. Once the click is over, neither handle finds anything.
        EXPECT_EQ(PeluView.getPDFDocument(shown), document);
        EXPECT_EQ(model::getPageCount(document), 1);
        return true;
    };
    click(pageView, 45, 50);
    EXPECT_EQ(findViewDoc(document), nullptr);
    EXPECT_EQ(PeluView.getPageViewDoc(pageView), nullptr) << "an old handle does no harm";
}

TEST_F(InputTest, AnErrorEndsTheHandlerAlone)
{
    open({{"a"}});
    when["a click"] = []() -> bool { raiseError(errGeneral); };
    click(pageView, 15, 50);
    click(pageView, 15, 50);
    // The second click arrives as usual, and there is no second enter because the pointer has not
    // left a.
    EXPECT_THAT(takeLog(), ElementsAre("a enter", "a click", "a click"));
}

TEST_F(InputTest, IdleRoutinesKeepTheirPeriods)
{
    // Idle procedures are plain functions and can capture nothing, so what they share is static.
    // `once` is static too, since it names itself to unregister.
    static std::string calls;
    const auto often = +[](void*) { calls += "o"; };
    const auto seldom = +[](void*) { calls += "s"; };
    static IdleProc once = [](void*) {
        calls += "1";
        PeluView.unregisterIdleProc(once, nullptr);
    };
    PeluView.registerIdleProc(once, nullptr, 0);
    PeluView.registerIdleProc(often, nullptr, 0);
    PeluView.registerIdleProc(seldom, nullptr, 60);
    // Traced: the first run gives 1o, the one after 59 gives o, the next completes 60 and gives
    // os, the last gives o. A period of 0 means each run, and `seldom` first waits out a full
    // period.
    runIdle();
    runIdle(59);
    runIdle(1);
    runIdle(1);
    PeluView.unregisterIdleProc(often, nullptr);
    PeluView.unregisterIdleProc(seldom, nullptr);
    runIdle(100);
    EXPECT_EQ(calls, "1oooso");
}

}
}
