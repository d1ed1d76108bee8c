/*
 * Drives the fields panel through a simulated window and compares the tree, written as one line of
 * text, with what the pages and fields should give. The fixture's `outline` runs idle work before
 * it reads the tree, so renames and rebuilds put off to idle time have been done by then. Tests
 * act as a person would, by rows, keys, menus and drags, or change the document directly and look
 * at how the panel follows. Several compare the tree that grew by small edits with the one a
 * rebuild makes. A second group checks what is refused, by the words of the refusal.
 */
#include "forms/document/pageview/above/fields_panel.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/pages/tab_order.h"
#include "forms/tools/authoring/fieldspanel/panel_controller.h"
#include "forms/tools/authoring/fieldspanel/testing.h"
#include "forms/util/screen/annot_views.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/struct_lib.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/pages/fields_panel.h"

#include <random>

// The table builder included below reads both macros, so they have to stand before it.
#define PELU_TABLE_TYPE StructLibTable
#define PELU_ENTRIES "pellumo/api/entries/StructLib.def"
#include "pellumo/core/table_builder.inc"

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;

// Tests need a panel to exist before they call `panel`, which dereferences the lookup unchecked.
struct FieldsPanelTest : LayoutTest {
    FieldsPanelController& panel() const { return *FieldsPanelController::of(view); }

    // As in "a(a.b* a.c) z", with a star behind what is selected.
    std::string outline(TreeNode parent = nullptr) const
    {
        // Renames are committed at idle time; without this the text would show the names from
        // before.
        pellumo::view::runIdle();
        std::string text;
        for (FieldPanelItem* item : panel().getChildItems(parent)) {
            // Called before the node's own text is added, and it runs idle work again at each
            // level.
            const std::string below = outline(item->node);
            text += (text.empty() ? "" : " ") + item->getLabel().utf8()
                + (panel().tree.isNodeSelected(item->node) ? "*" : "")
                + (below.empty() ? "" : "(" + below + ")");
        }
        return text;
    }
    // Makes sense by tab order, where the top nodes are the pages; by name it would give what lies
    // below the first field.
    std::string firstPage() const { return outline(panel().getChildItems(nullptr)[0]->node); }

    PDAnnot addButton(const std::string& group, const char* value, int pageIndex = 0)
    {
        const PDAnnot button = add(group, "RadioButton", pageIndex);
        // The cast relies on the widget having just been made as a radio button. Its export value
        // becomes its label in the tree.
        static_cast<CChkBxBasedWidget*>(GetWidgetFromAnnot(button))->setExportValue(plain(value));
        return button;
    }
    static void rename(const std::string& row, const std::string& name)
    {
        // Selects the row, then Return opens its label for editing, so that the second setItem
        // enters text. If editing is refused, that text is looked up as a row instead, which gives
        // the refusal "no node".
        setItem("tree", row);
        pressKeyIn("tree", returnKey);
        setItem("tree", name);
    }
};

TEST_F(FieldsPanelTest, ListsByPageOrByName)
{
    EXPECT_EQ(outline(), "Page 1 Page 2 Page 3");
    add("zip");
    addButton("a.size", "S");
    add("a.b", "CheckBox");
    addButton("a.size", "M", 2);
    addButton("a.size", "L");
    add("zip", "Tx", 2);
    // zip has two widgets, hence #0 and #1. On page 1 the buttons S and L share one group node at
    // the place of S, although a.b was added between them; M has its own group node on page 3.
    EXPECT_EQ(outline(), "Page 1(zip#0 a.size(S L) a.b) Page 2 Page 3(a.size(M) zip#1)");
    EXPECT_THAT(describeWindows(), HasSubstr("    a.size\tA_RadioButtonGroup_16x16_N.png\t...\n"));

    chooseCommand("PeluForm:Panel_AlphaOrder");
    // By name the pages are gone, and a.size gathers its buttons from both pages in the field's
    // order.
    EXPECT_EQ(outline(), "a(a.b a.size(S M L)) zip#0 zip#1");
    // The tab order can't be chosen while the list is by name.
    EXPECT_THAT(
        refusalOf([] { chooseCommand("PeluForm:Panel_OrderByRow"); }), HasSubstr("no menu"));
    EXPECT_THAT(describeWindows(), HasSubstr("  a\t...\n"));
    clickItem("tree:a");
    // Two rebuilds in a row: the node a, opened by the click, has to be open still.
    FieldsPanelSetSortBy(view, true);
    FieldsPanelSetSortBy(view, false);
    EXPECT_THAT(describeWindows(), HasSubstr("  a\n    a.b\t"));
    std::vector<FormString> labels;
    ASSERT_TRUE(FieldsPanelGetLabels(view, labels));
    // The labels are a, a.b, a.size, S, M, L, zip#0 and zip#1, including those in closed nodes.
    EXPECT_EQ(labels.size(), 8u);

    PeluViewUserInterface.setFormEditMode(view, 1);
    EXPECT_FALSE(FieldsPanelExists(view));
}

TEST_F(FieldsPanelTest, AfterEveryChangeItIsWhatARebuildShows)
{
    const char* names[] = {"a.b", "a.r", "a.c.d", "a.c.r", "a.s", "m", "r", "s", "z.y", "a", "z"};
    // Left at its default seed, so each run takes the same steps and a failing step can be reached
    // again.
    std::mt19937 random;
    const auto below = [&](std::size_t limit) { return static_cast<int>(random() % limit); };
    for (int step = 0; step < 600; ++step) {
        // Changes the order every 100 steps: 0 to 99 by name, 100 to 199 by tab order, and so on.
        FieldsPanelSetSortBy(view, step / 100 % 2);
        const std::string name = names[below(std::size(names))];
        const int pageIndex = below(2);
        const HeldPage held = page(pageIndex);
        const int count = PDModel.getPageAnnotCount(held.get());
        // An empty page can only be added to. Up to 12 annotations, two of five draws add and one
        // removes; above that three of seven remove, which keeps the page from growing on and on.
        const int action = count == 0 ? 0 : below(count > 12 ? 7 : 5);
        if (action < 2) {
            // The last argument runs from -1 to count - 1, so that widgets also go in between
            // others.
            add(name, name.ends_with('r') ? "RadioButton" : "Tx", pageIndex, below(count + 1) - 1);
        } else if (action == 2) {
            const PDAnnot annotation = PDModel.getPageAnnot(held.get(), below(count));
            pick({annotation});
            // Half of the time only the one widget takes the new name, otherwise the whole field
            // does.
            GetFieldFromAnnot(annotation)
                ->rename(plain(name), below(2) ? annotation : nullptr, true);
        } else if (action == 3) {
            // There may be nothing to undo or redo; the refusal is caught and dropped.
            refusalOf([&] { chooseCommand(below(3) ? "Undo" : "Redo"); });
        } else {
            PDModel.removePageAnnot(held.get(), below(count));
        }
        const std::string kept = outline();
        // Read before the refresh: if a change left an old label or icon on the screen, the text
        // after the refresh differs.
        const std::string cached = describeWindows();
        panel().tree.refresh();
        ASSERT_EQ(cached, describeWindows()) << step;
        // The tree made by small edits must match the one made from nothing.
        panel().rebuild();
        ASSERT_EQ(kept, outline()) << step;
    }
}

TEST_F(FieldsPanelTest, TreeAndPagesSelectAlike)
{
    const PDAnnot a = add("g.a"), b = add("g.b", "Tx", 1);
    pick({b});
    EXPECT_EQ(outline(), "Page 1(g.a) Page 2(g.b*) Page 3");
    setItem("tree", "g.a");
    EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(a));
    // Selecting the node also brings the page of its widget into view.
    EXPECT_EQ(PeluView.getCurrentPageNum(PeluView.getPageView(view)), 0);
    FieldsPanelSetSortBy(view, false);
    setItem("tree", "g");
    // A node that only groups names stands for all widgets below it, on both pages.
    EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(a, b));
    setItem("tree:g.b", "on");
    // g no longer adds its widgets, but g.b is selected by itself and keeps b.
    setItem("tree:g", "off");
    EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(b));
    pick({a, b});
    setItem("tree", "g.a");
    // Choosing one row replaces a selection of several.
    EXPECT_THAT(annotsSelectedIn(view), testing::ElementsAre(a));
    pick({});
    EXPECT_EQ(outline(), "g(g.a g.b)");
}

TEST_F(FieldsPanelTest, DroppingReordersThePagesAnnotations)
{
    addButton("size", "S");
    const PDAnnot a = add("a");
    addButton("size", "L");
    const PDAnnot b = add("b"), c = add("c");
    add("far", "Tx", 1);
    // A hidden widget must be moved as well, and still be hidden afterwards.
    PDModel.setAnnotFlags(a, annotHidden);

    orderInFieldsPanel(view, "size", "b");
    // The page held S, a, L, b, c. Moving the group behind b brings its buttons together, giving
    // a, b, S, L, c.
    EXPECT_EQ(firstPage(), "a b size(S* L*) c");
    // Nothing was dropped on page 3, yet it is set to the manual order with the others.
    EXPECT_EQ(CoreTool.getPageTabOrder(page(2).get()), "W"_atom);
    // Without a row to follow, the button becomes the first in its group.
    orderInFieldsPanel(view, "size:L", std::nullopt);
    EXPECT_EQ(firstPage(), "a b size(L* S) c");

    pick({b, a});
    dragRow("tree", "a", TreePosition::after, "c");
    // Dragging a takes the selected b along. They keep their order on the page, not the order in
    // which they were picked.
    EXPECT_EQ(firstPage(), "size(L S) c a* b*");
    dragRow("tree", "b", TreePosition::before, "size");
    EXPECT_EQ(firstPage(), "a* b* size(L S) c");
    dragRow("tree", "c", TreePosition::before, "size");
    EXPECT_EQ(firstPage(), "a b c* size(L S)");
    // Tab numbers count from 0: a is 0, b is 1 and c is 2.
    EXPECT_EQ(GetWidgetTabNumber(page(0).get(), c), 2);
    EXPECT_EQ(PDModel.getAnnotFlags(a), annotHidden);
    orderInFieldsPanel(view, "c", "size"); // and not between its buttons
    // The annotations are now a, b, L, S, c, so c has index 4.
    EXPECT_EQ(PDModel.getPageAnnotIndex(page(0).get(), c), 4);

    // A widget can't be dropped on another page, and pages themselves can't be moved.
    for (const auto& [row, target] : {std::pair{"a", "far"}, {"Page 1", "Page 2"}})
        EXPECT_THAT(refusalOf([&] { dragRow("tree", row, TreePosition::after, target); }),
            HasSubstr("takes no drop"));
}

TEST_F(FieldsPanelTest, TheOrderMenuSetsAllPages)
{
    add("low");
    PDModel.setAnnotRect(
        add("high"), {fixedFromInt(50), fixedFromInt(700), fixedFromInt(250), fixedFromInt(680)});
    int instructions = 0;
    // Counts the alerts while answering each with 1, as `++instructions > 0` is true from the
    // first on.
    person().answerAlert = [&](const Alert&) { return AlertAnswer{++instructions > 0}; };
    chooseCommand("PeluForm:Panel_OrderByRow");
    EXPECT_EQ(firstPage(), "high low");
    EXPECT_EQ(CoreTool.getPageTabOrder(page(2).get()), "R"_atom);
    EXPECT_TRUE(isMarked(findMenuItem("PeluForm:Panel_OrderByRow")));
    chooseCommand("PeluForm:Panel_OrderManually");
    chooseCommand("PeluForm:Panel_OrderManually");
    // The manual order explains itself the first time it is chosen and not the second.
    EXPECT_EQ(instructions, 1);
    chooseCommand("PeluForm:Panel_OrderUnspecified");
    EXPECT_EQ(CoreTool.getPageTabOrder(page(0).get()), Atom::none);
}

TEST_F(FieldsPanelTest, ItFollowsTheStructureOnceThatIsInUse)
{
    // Static, so that the lambda below can set it without a capture and still convert to a plain
    // function pointer.
    static void (*changed)(PDDoc, std::int32_t) = nullptr;
    pellumo::TableBuilder<StructLibTable> table{0x10006};
    table.set(StructLib.registerChangeCallback,
        [](Atom, void (*callback)(PDDoc, std::int32_t)) { changed = callback; });
    const auto former
        = std::exchange(StructLibTable::routines, pellumo::findTable("StructLib", 0x10006));
    PeluView.sendNamedNotification("MakeAccessible:UpdateNotification", nullptr);
    // The table is needed just while the notification registers the callback, so the former one is
    // put back before anything else runs.
    StructLibTable::routines = former;
    ASSERT_TRUE(changed);

    const PDAnnot a = add("a"), b = add("b");
    const CosObj annotations
        = Cos.getDictEntry(PDModel.getPageCosObj(page(0).get()), "Annots"_atom);
    // Swaps the entries in the array itself, so the panel learns of the new order through the
    // callback alone.
    Cos.putArrayItem(annotations, 0, PDModel.getAnnotCosObj(b));
    Cos.putArrayItem(annotations, 1, PDModel.getAnnotCosObj(a));
    // Change 6 is not a reordering and leaves the list at "a b"; 7 makes it "b a".
    for (const auto& [change, expected] : {std::pair{6, "a b"}, {7, "b a"}}) {
        changed(document, change);
        // The rebuild is registered with 10 ticks, so less idle time might not reach it.
        pellumo::view::runIdle(10);
        EXPECT_EQ(firstPage(), expected);
    }
    // Leaves a rebuild waiting while the document closes; the idle run after that has to cope with
    // the panel being gone.
    changed(document, 7);
    pellumo::view::closeDoc(view);
    pellumo::view::runIdle(10);
}

TEST_F(FieldsPanelTest, RenamesFieldsAndChangesExportValues)
{
    add("a");
    add("a");
    add("box", "CheckBox");
    const PDAnnot button = addButton("size", "S");
    rename("a#1", " b#7 ");
    // The spaces and the number are dropped from the name, and only the second widget moves to b.
    EXPECT_EQ(firstPage(), "a b* box size(S)");
    chooseCommand("Undo");
    EXPECT_EQ(firstPage(), "a#0 a#1* box size(S)");
    // In turn: a blank name, a name held by a field of another type, and the name that the field
    // has already.
    for (const auto& [name, refusal] :
        {std::pair{"  ", "name"}, {"box", "type"}, {"a", "doesn't take"}})
        EXPECT_THAT(refusalOf([&] { rename("a#0", name); }), HasSubstr(refusal));

    pick({button});
    // A single button has no name of its own to change, but it does have an export value.
    EXPECT_THAT(refusalOf([] { chooseCommand("PeluForm:Panel_Rename"); }), HasSubstr("disabled"));
    chooseCommand("PeluForm:Panel_ChangeValue");
    setItem("tree", "XL");
    EXPECT_EQ(firstPage(), "a#0 a#1 box size(XL*)");
    chooseCommand("Undo");
    EXPECT_THAT(describeWindows(), HasSubstr("S\tA_RadioButton_Sm_N.png"));

    // A rebuild frees the node before the name is due.
    rename("size", "x.fit");
    // The rename has to survive this, since it is kept by field name or widget id and not by node.
    panel().rebuild();
    FieldsPanelSetSortBy(view, false);
    EXPECT_EQ(outline(), "a#0 a#1 box x(x.fit(S*))");
    rename("x", "y");
    // Renaming a node that only groups names carries the fields below it along: x.fit becomes
    // y.fit.
    EXPECT_EQ(outline(), "a#0 a#1 box y(y.fit(S*))");

    // Here "#1" is part of the field's own name, and not a number that tells widgets apart.
    add("item#1");
    EXPECT_THAT(refusalOf([] { rename("item#1", "item#1"); }), HasSubstr("doesn't take"));

    // The rename is still waiting when the document closes, and must not run on a controller that
    // is gone.
    rename("box", "never");
    pellumo::view::closeDoc(view);
    pellumo::view::runIdle();
}

TEST_F(FieldsPanelTest, DeletesAsOneStep)
{
    add("g.a");
    add("g.b");
    add("z");
    FieldsPanelSetSortBy(view, false);
    clickItem("tree:g");
    for (const char* tool : {"Authoring", "Hand"}) { // the pages follow only with the first
        PeluView.setActiveTool(PeluView.getToolByType(Core.atomFromString(tool)), true);
        setItem("tree", "g");
        setItem("tree:z", "on");
        setItem("tree:#2", "on");
        pressKeyIn("tree", deleteKey);
        EXPECT_EQ(outline(), "") << tool;
        // One Undo has to bring back everything that the key deleted.
        chooseCommand("Undo");
        // Clears the selection, so that the expected text needs no stars.
        pick({});
        EXPECT_EQ(outline(), "g(g.a g.b) z") << tool;
        // Undo made new nodes, so g is clicked again for the next round.
        clickItem("tree:g");
    }
}

TEST_F(FieldsPanelTest, LockedAndSignedFieldsStay)
{
    const PDAnnot locked = add("g.locked");
    PeluViewUserInterface.setWidgetsLocked(view, &locked, 1, true);
    sign(add("signed", "Sig"));
    for (const char* row : {"g.locked", "signed", "Page 1"}) {
        setItem("tree", row);
        EXPECT_THAT(refusalOf([] { pressKeyIn("tree", deleteKey); }), HasSubstr("can't delete"));
        // Editing doesn't begin, so 'other' is looked for as a row and not found.
        EXPECT_THAT(refusalOf([&] { rename(row, "other"); }), HasSubstr("no node 'other'"));
    }
    FieldsPanelSetSortBy(view, false);
    EXPECT_THAT(refusalOf([] { rename("g", "h"); }), HasSubstr("no node")); // he says no
    EXPECT_TRUE(IsWidgetLocked(locked));
    person().answerAlert = [](const Alert&) { return AlertAnswer{1}; };
    // With consent given, the rename goes through and lifts the lock on the widget below.
    rename("g", "h");
    EXPECT_EQ(outline(), "h(h.locked*) signed");
    EXPECT_FALSE(IsWidgetLocked(locked));
}

TEST_F(FieldsPanelTest, DamagedFormsAreListed)
{
    person().answerAlert = [](const Alert&) { return AlertAnswer{1}; };
    for (const std::string name : {"kids-without-names", "levels-300", "loop", "missing-parents",
             "mixed-name-encodings", "no-type", "same-name", "widget-on-no-page"}) {
        edit(open("resources/test-forms/" + name + ".pdf"));
        FieldsPanelSetSortBy(view, false);
        EXPECT_EQ(outline().empty(), name == "loop") << name; // where no field has a name
        FieldsPanelSetSortBy(view, true);
        // Empties the first page one annotation at a time; even in a damaged form each removal
        // must leave what a rebuild shows.
        while (PDModel.getPageAnnotCount(page(0).get()) > 0) {
            PDModel.removePageAnnot(page(0).get(), 0);
            const std::string kept = outline();
            panel().rebuild();
            EXPECT_EQ(kept, outline()) << name;
        }
        if (name == "widget-on-no-page") {
            // By name the field is listed although no page holds its widget, but it can't be
            // deleted from there.
            FieldsPanelSetSortBy(view, false);
            setItem("tree", "#1");
            EXPECT_THAT(
                refusalOf([] { pressKeyIn("tree", deleteKey); }), HasSubstr("can't delete"));
        }
        pellumo::view::closeDoc(view);
    }
}

}
