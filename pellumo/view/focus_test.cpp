#include "pellumo/view/view_fixture.h"

#include <gmock/gmock.h>

namespace pellumo::view {
namespace {

using ::testing::ElementsAre;

struct FocusTest : ViewTest {
    std::string focus() const
    {
        PDAnnot annotation = getFocusAnnot(pageView);
        for (const auto& [name, box] : boxes)
            if (annotation && model::annotsEqual(box, annotation))
                return name;
        return {};
    }

    bool give(const std::string& name)
    {
        return PeluView.setFocusAnnot(pageView, boxes[name], nullptr);
    }
};

TEST_F(FocusTest, TheOldOneLosesItBeforeTheNewOneHasIt)
{
    open({{"a", "b"}});
    std::vector<std::string> focused;
    when["b can 0"] = when["a do 1"] = when["b do 0"]
        = [&] { return focused.push_back(focus()), true; };
    EXPECT_TRUE(give("a"));
    takeLog();
    EXPECT_TRUE(give("b"));
    EXPECT_THAT(takeLog(), ElementsAre("b can 0", "a do 1", "b can 0", "b do 0"));
    EXPECT_THAT(focused, ElementsAre("a", "", "", "b"));
    EXPECT_TRUE(give("b"));
    EXPECT_THAT(takeLog(), ElementsAre()) << "it has the focus already";
}

TEST_F(FocusTest, WhoeverRunsMeanwhileHasTheLastWord)
{
    open({{"a", "b", "c"}});
    when["b can 0"] = [] { return false; };
    give("a");
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "a") << "refused: nothing changes";

    when.clear();
    when["a do 1"] = [&] { return give("c"); };
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "c");

    when["c do 1"] = [&] {
        PDPage page = model::acquirePage(document, 0);
        model::removePageAnnot(page, model::getPageAnnotIndex(page, boxes["b"]));
        model::releasePage(page);
        return true;
    };
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "");
}

TEST_F(FocusTest, OneThatIsClosedWhileTheOldOneLosesItGetsNone)
{
    open({{"a", "b", "c"}});
    bool isClosed = false;
    when["a do 1"] = [&] { return isClosed = true; };
    when["b can 0"] = when["b can 0 by 2"] = [&] { return !isClosed; };
    give("a");
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "");
    pressKey(pageView, tabKey);
    EXPECT_EQ(focus(), "c") << "which is behind the one that was left";

    isClosed = false;
    give("a");
    pressKey(pageView, tabKey);
    EXPECT_EQ(focus(), "c");
}

TEST_F(FocusTest, TabTurnsPagesAndPassesWhoRefuses)
{
    open({{"a", "b"}, {}, std::vector<std::string>{}, {}, {}, {}, {}, {"c", "d"}});
    when["b can 0 by 2"] = [] { return false; };
    std::string way;
    for (int i = 0; i < 4; ++i) {
        pressKey(pageView, tabKey);
        way += focus();
    }
    EXPECT_EQ(way, "acda");
    EXPECT_TRUE(isPageShown(pageView, 0));
    pressKey(pageView, tabKey, shiftKey);
    EXPECT_EQ(focus(), "d");
    EXPECT_TRUE(isPageShown(pageView, 7)) << "the page was turned";
}

TEST_F(FocusTest, TheHandlerLeadsTab)
{
    open({{"a", "b", "c"}});
    handler.nextTabAnnot = [](ViewAnnotHandler*, PDAnnot from, PageView, std::int32_t direction,
                               PDAnnot* stop, std::int32_t* page) {
        auto& boxes = self->boxes;
        *page = 0;
        // Backwards, and b with c is one stop.
        if (direction == 2)
            *stop = from == boxes["a"] ? boxes["c"] : nullptr;
        else
            *stop = from == boxes["b"] ? boxes["c"] : from;
        return *stop != nullptr;
    };
    std::string way;
    for (int i = 0; i < 4; ++i) {
        pressKey(pageView, tabKey);
        way += focus();
    }
    EXPECT_EQ(way, "acac");
}

TEST_F(FocusTest, KeysGoToTheSelectionThenToTheFocusThenToThePageView)
{
    static std::string taken;
    static SelectionServer server;
    server.getType = [] { return internAtom("TestSelection"); };
    server.lost = [](ViewDoc, void*) { taken += "!"; };
    server.keyDown = [](ViewDoc, void*, std::uint32_t, const char16_t* key, std::int16_t) {
        taken += static_cast<char>(*key);
        return *key == 'x';
    };
    PeluView.registerSelectionServer(&server);

    open({{"a"}});
    give("a");
    takeLog();
    typeText(pageView, u"k ");
    EXPECT_THAT(takeLog(), ElementsAre("a key 107", "a key 32", "a can 2", "a do 2"));

    EXPECT_TRUE(PeluView.setDocSelection(shown, internAtom("TestSelection"), this, true));
    typeText(pageView, u"xy");
    EXPECT_EQ(taken, "xy");
    EXPECT_THAT(takeLog(), ElementsAre("a key 121"));
    EXPECT_TRUE(PeluView.clearSelection(shown, true));
    EXPECT_FALSE(PeluView.clearSelection(shown, true));
    EXPECT_EQ(taken, "xy!");
}

TEST_F(FocusTest, ThePageIsDrawnWhenNoMoreKeysWait)
{
    open({{"a"}});
    give("a");
    drawNow(pageView);
    log.clear();
    when["a key 107"] = [&] {
        invalidateRect(pageView, nullptr);
        return true;
    };
    typeText(pageView, u"kk");
    EXPECT_THAT(log, ElementsAre("a key 107", "a key 107", "a draw"));
}

}
}
