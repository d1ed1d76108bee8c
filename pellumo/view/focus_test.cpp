/*
 * Checks how the focus passes between annotations, where Tab goes next, and who is offered a key
 * before whom. A test opens a document given as pages of named annotations, puts answers into
 * `when` under the text of a log entry, then gives the focus or presses keys. It compares the
 * names that focus() reports, or the log of what the annotations were asked and told. An answer
 * may itself move the focus or remove an annotation, so changes in the middle of a change are
 * covered too.
 */
#include "pellumo/view/view_fixture.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/cos/object_parser.h"

#include <gmock/gmock.h>

namespace pellumo::view {
namespace {

using ::testing::ElementsAre;

struct FocusTest : ViewTest {
    // Empty when nobody has the focus, so a test that strings the names together loses a letter
    // there.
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
    // b is asked a second time because a was told in between and may have changed things. At the
    // first question a still has the focus, from a's notice on nobody has it, and b has it before
    // it is told.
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
    // a passes the focus to c while it is losing it to b. That inner change stands, so the outer
    // one reports failure.
    when["a do 1"] = [&] { return give("c"); };
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "c");

    // Here b leaves the page while c gives way to it. c has lost the focus by then and doesn't get
    // it back.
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
    // give() asks with the first text, Tab with the second, so both need the same answer.
    when["b can 0"] = when["b can 0 by 2"] = [&] { return !isClosed; };
    give("a");
    EXPECT_FALSE(give("b"));
    EXPECT_EQ(focus(), "");
    pressKey(pageView, tabKey);
    EXPECT_EQ(focus(), "c") << "which is behind the one that was left";

    // b agrees at first, then a closes it on losing the focus, and its second answer is no. The
    // same key press goes on to c.
    isClosed = false;
    give("a");
    pressKey(pageView, tabKey);
    EXPECT_EQ(focus(), "c");
}

TEST_F(FocusTest, TabTurnsPagesAndPassesWhoRefuses)
{
    // Six empty pages lie between b and c. From a, Tab passes b, which refuses, and reaches c on
    // page 7, then d, then a again.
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
    // The lambda captures nothing and reaches the boxes through self. It never names b, so four
    // Tabs give a, c, a, c where plain page order would give a, b, c, a.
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

// The structure puts c before a and knows nothing of d. The document is read from the right.
TEST_F(FocusTest, TabFollowsTheOrderThatThePageAsksFor)
{
    open({{"a", "b", "c", "d"}});
    const CosDoc objects = model::getCosDoc(document);
    const auto parse = [&](const std::string& text) {
        return cos::ObjectParser{*objects, text, 0}.parse().handle();
    };
    const CosObj root = cos::getDocRoot(objects);
    cos::putDictEntry(root, "ViewerPreferences"_atom, parse("<</Direction /R2L>>"));
    const CosObj tree = cos::newDictionary(objects, true, 3);
    const CosObj kids = cos::newArray(objects, false, 0),
                 numbers = cos::newArray(objects, false, 0);
    for (std::int32_t i = 0; const char* name : {"c", "b", "a"}) {
        const CosObj element = cos::newDictionary(objects, true, 3),
                     box = model::getAnnotCosObj(boxes[name]);
        const CosObj reference = parse("<</Type /OBJR>>");
        cos::putDictEntry(reference, "Obj"_atom, box);
        cos::putDictEntry(element, "K"_atom, reference);
        cos::putDictEntry(element, "P"_atom, tree);
        // StructParent is the key that leads from the annotation back to its structure element.
        // Nums holds keys and elements in turn: for b, with i = 1, item 2 is the key 1 and item 3
        // its element.
        cos::putDictEntry(box, "StructParent"_atom, cos::newInteger(objects, false, i));
        cos::insertArrayItem(kids, i, element);
        cos::insertArrayItem(numbers, 2 * i, cos::newInteger(objects, false, i));
        cos::insertArrayItem(numbers, 2 * i + 1, element);
        ++i;
    }
    const CosObj parents = cos::newDictionary(objects, false, 1);
    cos::putDictEntry(parents, "Nums"_atom, numbers);
    cos::putDictEntry(tree, "K"_atom, kids);
    cos::putDictEntry(tree, "ParentTree"_atom, parents);
    cos::putDictEntry(root, "StructTreeRoot"_atom, tree);
    for (const auto& [order, expected] : std::initializer_list<std::pair<const char*, const char*>>{
             {"S", "cbad"}, {"R", "dcba"}, {"C", "dcba"}, {"A", "abcd"}}) {
        const PDPage page = model::acquirePage(document, 0);
        model::setPageTabOrder(page, internAtom(order));
        model::releasePage(page);
        // Each order has to start afresh. S ends on d, and going on from there R would begin with
        // c instead of d.
        clearFocusAnnot(pageView);
        std::string way;
        for (int i = 0; i < 4; ++i) {
            pressKey(pageView, tabKey);
            way += focus();
        }
        EXPECT_EQ(way, expected) << order;
    }
}

TEST_F(FocusTest, TabGoesOnWhereTheFocusHasGone)
{
    // Hiding and removing must lead to the same stop. Removing a makes b the first on the page,
    // and Tab must still stop at b and not count on to c.
    for (const bool isRemoved : {false, true})
        for (const auto& [gone, keys, expected] :
            std::initializer_list<std::tuple<const char*, std::int16_t, const char*>>{
                {"b", 0, "c"}, {"b", shiftKey, "a"}, {"c", 0, "a"}, {"a", 0, "b"}}) {
            open({{"a", "b", "c"}});
            give(gone);
            const PDPage page = model::acquirePage(document, 0);
            if (isRemoved)
                model::removePageAnnot(page, model::getPageAnnotIndex(page, boxes[gone]));
            else
                model::setAnnotFlags(boxes[gone], annotHidden);
            model::releasePage(page);
            pressKey(pageView, tabKey, keys);
            EXPECT_EQ(focus(), expected) << gone << isRemoved;
            closeDoc(shown);
        }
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
    // x stops at the selection; y is offered there too, declined, and goes on to a.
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
    // Both keys invalidate the page, but runInput() doesn't draw while another key for the same
    // view waits.
    EXPECT_THAT(log, ElementsAre("a key 107", "a key 107", "a draw"));
}

}
}
