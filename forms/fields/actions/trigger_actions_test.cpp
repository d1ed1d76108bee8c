/*
 * Tests the storage of trigger actions, the lists made of their chains, and the Hide action. Most
 * tests build small dictionaries around one widget, chain them through Next and read the result
 * back as a string of script letters. The last one opens a document in a window and performs
 * actions there, so it registers the handler first.
 */
#include "forms/fields/actions/trigger_actions.h"

#include "forms/fields/testing.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/view/view.h"

#include <string>

namespace {

class TriggerActionsTest : public FieldsTest {
protected:
    void SetUp() override
    {
        FieldsTest::SetUp();
        newForm({});
        widget = parse("<< >>");
    }

    // The script goes unescaped into a PDF string, so it must not hold parentheses without their
    // partners.
    CosObj newAction(const char* script)
    {
        return CopyCosObject(PDModel.getCosDoc(document),
            parse(std::string{"<< /JS ("} + script + ") >>"), false, true);
    }
    void chain(CosObj action, CosObj next) { Cos.putDictEntry(action, "Next"_atom, next); }
    void setMouseUp(CosObj action) { Cos.putDictEntry(widget, "A"_atom, action); }

    // One letter for each action, so the string shows order and repeats at once; it is empty for a
    // chain that can't be read.
    std::string listed()
    {
        const ActionList list = ActionList::collect(widget, "U"_atom, true);
        std::string all;
        for (std::size_t i = 0; i < list.count(); ++i)
            all += bytesOf(FormString::fromCosObj(
                Cos.getDictEntry(PDModel.getActionCosObj(list.at(i)), "JS"_atom)));
        return all;
    }

    CosObj widget = nullptr;
};

}

TEST_F(TriggerActionsTest, AMouseUpActionIsADestinationFirst)
{
    // All three places are filled, so the result tells which one comes first.
    widget = parse("<< /Dest [1 /Fit] /A << /S /Named >> /AA << /U << /S /GoTo >> >> >>");
    const auto entry
        = [&] { return PDModel.getActionCosObj(GetTriggerAction(widget, "U"_atom, true)); };
    EXPECT_TRUE(IsArray(entry()));
    EXPECT_EQ(ActionList::collect(widget, "U"_atom, true).count(), 1u);
    // Clearing empties Dest and A, after which the action in AA comes to light.
    SetTriggerAction(widget, "U"_atom, PDModel.actionFromCosObj(Cos.getNullObject()), true);
    EXPECT_EQ(entry(), Cos.getDictEntry(Cos.getDictEntry(widget, "AA"_atom), "U"_atom));
}

// Each step back puts the actions of a field in anew, in sessions of weeks.
TEST_F(TriggerActionsTest, ActionsThatAreReplacedTakeNoNumbersForGood)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const auto newScript = [&] { return Cos.newDictionary(objects, true, 1); };
    // 5000 dictionaries in all, half of them stored in AA and half in A. A next number below 2000
    // is possible only if the numbers of replaced ones are used again.
    for (int i = 0; i < 2500; ++i)
        for (const bool isWidget : {false, true})
            SetTriggerAction(widget, "U"_atom, PDModel.actionFromCosObj(newScript()), isWidget);
    EXPECT_LT(Cos.getObjectNumber(newScript()), 2000);
}

TEST_F(TriggerActionsTest, ChainsAreListedDepthFirstEachActionOnce)
{
    CosObj a = newAction("a"), b = newAction("b"), c = newAction("c"), d = newAction("d");
    setMouseUp(a);
    CosObj array = Cos.newArray(PDModel.getCosDoc(document), false, 2);
    Cos.insertArrayItem(array, 0, b);
    Cos.insertArrayItem(array, 1, d);
    // Two ways lead to c: a to b to c, and a to d to c. It is listed on the first, so the result
    // is "abcd" and not "abcdc".
    chain(a, array);
    chain(b, c);
    chain(d, c);
    EXPECT_EQ(listed(), "abcd");
}

TEST_F(TriggerActionsTest, AnUnreadableChainIsLeftAlone)
{
    CosObj a = newAction("a"), b = newAction("b");
    setMouseUp(a);
    chain(a, b);
    // Closes the loop: the walk comes back to a while that is still under way.
    chain(b, a);
    ActionList list = ActionList::collect(widget, "U"_atom, true);
    EXPECT_EQ(list.count(), 0u);
    // The list is empty because reading failed, not because there is no action. Writing it back
    // would lose the stored chain, so even an edited list has to leave the entry alone.
    list.insert(0, PDModel.actionFromCosObj(newAction("c")));
    list.write(widget, true);
    EXPECT_EQ(Cos.getDictEntry(widget, "A"_atom), a);

    // Arrays within arrays, each twice: too deep, and too many ways through them.
    CosObj outermost = newAction("x");
    // Each round wraps what is there in one more array, naming it twice. Without a limit on depth
    // and a memory of what was met, the ways through would double with each of the 1000 levels.
    for (int i = 0; i < 1000; ++i) {
        CosObj outer = newAction("x");
        CosObj array = Cos.newArray(PDModel.getCosDoc(document), false, 2);
        Cos.insertArrayItem(array, 0, outermost);
        Cos.insertArrayItem(array, 1, outermost);
        chain(outer, array);
        outermost = outer;
    }
    setMouseUp(outermost);
    EXPECT_EQ(listed(), "");
}

TEST_F(TriggerActionsTest, EditedListsAreWrittenBack)
{
    CosObj a = newAction("a"), b = newAction("b"), c = newAction("c");
    setMouseUp(a);
    chain(a, b);
    ActionList list = ActionList::collect(widget, "U"_atom, true);
    // Taken out behind the list's back, so that any writing would show as an entry that is there
    // again.
    Cos.removeDictEntry(widget, "A"_atom);
    list.write(widget, true);
    EXPECT_FALSE(Cos.dictHasKey(widget, "A"_atom)) << "nothing was edited";

    // The list holds a and b, so b is refused as already there. Position 100 is past the end and
    // puts c last; without a, "bc" is left.
    EXPECT_FALSE(list.insert(0, list.at(1)));
    EXPECT_TRUE(list.insert(100, PDModel.actionFromCosObj(c)));
    list.remove(0);
    list.write(widget, true);
    EXPECT_EQ(listed(), "bc");
    list.remove(0);
    list.remove(0);
    // An empty list that was edited removes the entry altogether.
    list.write(widget, true);
    EXPECT_FALSE(Cos.dictHasKey(widget, "A"_atom));
}

TEST_F(TriggerActionsTest, FieldsAreHiddenAndShownByTheirNames)
{
    // Has to come before the actions are performed, or they would go to the host's own handler,
    // which doesn't look up names.
    InitFieldActions();
    PDDoc shown = CoreTool.newScratchDoc();
    PDModel.releasePage(PDModel.createPage(shown, -1, {0, fixedOne, fixedOne, 0}));
    fillForm(shown,
        {"<< /T (a) /FT /Tx /Subtype /Widget /F 32 >>", "<< /T (b) /FT /Tx /Subtype /Widget >>"});
    ViewDoc view = PeluView.openDocWindow(document, nullptr);
    const auto perform = [&](const char* action) {
        CosObj object = parse(action);
        // Cleared each time, so that a flag found afterwards can only come from the action just
        // performed.
        PDModel.clearDocFlags(document, docModified);
        PeluView.performAction(view, PDModel.actionFromCosObj(object));
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
        return std::pair(
            find("a")->getWidget(0)->getAnnotFlags(), find("b")->getWidget(0)->getAnnotFlags());
    };
    // a starts with 32 and gets 2 and 4, which makes 0x26; b starts with none and gets 6. The
    // unknown name and the number 5 are passed over.
    EXPECT_EQ(perform("<< /S /Hide /T [(a) (b) (none) 5] >>"), std::pair(0x26u, 6u));
    // Showing takes 2 and 32 from a and leaves 4; b isn't named and keeps its 6.
    EXPECT_EQ(perform("<< /S /Hide /T (a) /H false >>"), std::pair(4u, 6u));
    pellumo::view::closeDoc(view);
}
