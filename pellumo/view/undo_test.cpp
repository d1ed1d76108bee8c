/*
 * Checks the undo list through the menu items and the tables that plug-ins use. Each record's data
 * is a name, and the handler writes down every undo, redo, free, begin and end in `heard`, so that
 * one string shows both what happened and in which order. Entries in `when` make a record refuse,
 * fail or change the document while it runs.
 */
#include "pellumo/view/undo.h"

#include "pellumo/text/text_record.h"
#include "pellumo/ui/menus.h"
#include "pellumo/view/view_fixture.h"

namespace pellumo::view {
namespace {

// Records are names. What is done with them is written down, and can be given an answer.
struct UndoTest : ViewTest {
    // The handler's routines capture nothing and find the running test through the static pointer.
    UndoTest()
    {
        test = this;
        open({{}, {}});
    }
    // Closing frees the records, which still use `kind`, `heard` and `when`. The destructor of
    // ViewTest would come too late for that.
    ~UndoTest() override { closeDoc(shown); }

    static bool hear(const std::string& what)
    {
        test->heard += what + " ";
        return !test->when.contains(what) || test->when[what]();
    }
    static std::string nameOf(UndoRecord record)
    {
        return static_cast<const char*>(PeluView.getUndoData(record));
    }

    void add(const char* name) { addUndo(shown, &kind, const_cast<char*>(name)); }

    // What the menu item has had done, behind its title.
    std::string choose(const char* name)
    {
        const MenuItem item = ui::findMenuItem(name);
        // Replaces what was heard before, so that the result holds this choice alone.
        heard = ui::titleOf(item) + ": ";
        ui::choose(item);
        return std::exchange(heard, {});
    }

    static inline UndoTest* test = nullptr;
    std::string heard;
    // Has no `canRedo` and no `getRedoTitle`: redoing is never refused, and is called "Redo"
    // unless a group has a title.
    const UndoHandler kind{.type = "Test",
        .canUndo
        = [](UndoRecord record) { return !test->when.contains("cannot " + nameOf(record)); },
        .undo = [](UndoRecord record) { return hear("-" + nameOf(record)); },
        .redo = [](UndoRecord record) { return hear("+" + nameOf(record)); },
        .getUndoTitle = [](UndoRecord, HostText title) { setUnits(title, u"Undo One"); },
        .free = [](UndoRecord record) { hear("~" + nameOf(record)); },
        .begin = [](ViewDoc) { hear("("); },
        .end = [](ViewDoc) { hear(")"); }};
};

TEST_F(UndoTest, GroupsNestAndMakeOneStep)
{
    HostTextRecord undoAll{u"Undo All"}, redoAll{u"Redo All"};
    add("a");
    beginUndoGroup(shown);
    add("b");
    beginUndoGroup(shown);
    add("c");
    endUndoGroup(shown, nullptr, nullptr);
    endUndoGroup(shown, &undoAll, &redoAll);
    // An empty group must not add a step.
    beginUndoGroup(shown);
    endUndoGroup(shown, nullptr, nullptr);

    // The key alone makes b refuse. The group is undone all the same, for only c, which runs
    // first, is asked.
    when["cannot b"];
    EXPECT_EQ(choose("Undo"), "Undo All: ( -c -b ) ");
    EXPECT_EQ(choose("Undo"), "Undo One: ( -a ) ");
    EXPECT_EQ(choose("Undo"), "Undo: ");
    EXPECT_EQ(choose("Redo"), "Redo: ( +a ) ");
    EXPECT_EQ(choose("Redo"), "Redo All: ( +b +c ) ");
    when["cannot c"];
    EXPECT_EQ(choose("Undo"), "Undo All: ");

    // Replaces all entries, so c agrees again. The error leaves b in the step, and it is freed
    // after the end is told.
    when = {{"-b", [] { return raiseError(errBadParameter), true; }}};
    EXPECT_EQ(choose("Undo"), "Undo All: ( -c -b ) ~b ") << "what failed does not block the rest";
    EXPECT_EQ(choose("Undo"), "Undo One: ( -a ) ");
    choose("Redo");
    EXPECT_EQ(choose("Redo"), "Redo All: ( +c ) ") << "only what was undone";
}

TEST_F(UndoTest, TheLastThousandStepsAreKept)
{
    add("first");
    add("second");
    // Together with the first two these make 1000 steps, the most that are kept.
    for (int i = 0; i < 998; ++i)
        add("x");
    EXPECT_EQ(heard, "");
    PeluViewUserInterface.beginUndoGroup(shown);
    add("typed");
    EXPECT_EQ(heard, "") << "the edit may still be given up";
    PeluViewUserInterface.endUndoGroup(shown, true);
    EXPECT_EQ(std::exchange(heard, {}), "~typed ");
    // This is the 1001st step with no edit open, so the oldest goes.
    add("last");
    EXPECT_EQ(heard, "~first ");
    int steps = 0;
    while (takeStep(shown, UndoWay::undo))
        ++steps;
    EXPECT_EQ(steps, 1000);
}

TEST_F(UndoTest, RecordsGoWhenTheyCanServeNoMore)
{
    add("a");
    add("b");
    choose("Undo");
    PeluViewUserInterface.beginUndoGroup(shown);
    add("t");
    add("u");
    EXPECT_EQ(heard, "~b ");
    EXPECT_EQ(choose("Undo"), "Undo One: ( -u ) ");
    // While t is being undone, x is refused and freed at once, and the end of the edit takes u out
    // of the undone steps. As t belongs to that edit, it isn't kept for redoing.
    when["-t"] = [&] { return add("x"), PeluViewUserInterface.endUndoGroup(shown, true), true; };
    EXPECT_EQ(choose("Undo"), "Undo One: ( -t ~x ~u ) ~t ");
    EXPECT_EQ(choose("Redo"), "Redo: ");

    add("p");
    // Deleting a page clears the list, which frees a. The step p has only this one record, which
    // succeeded, so it can still be redone.
    when["-p"] = [&] { return model::deletePages(document, 1, 1), true; };
    EXPECT_EQ(choose("Undo"), "Undo One: ( -p ~a ) ");
    EXPECT_EQ(choose("Redo"), "Redo: ( +p ) ") << "it has changed the pages itself";
    add("z");
    closeDoc(shown);
    EXPECT_EQ(heard, "~p ~z ");
}

}
}
