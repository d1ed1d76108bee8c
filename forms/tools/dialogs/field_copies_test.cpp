/*
 * Drives the commands that lay out fields as a table and that duplicate a field over pages, and
 * checks the names, scripts and rectangles they leave. A case makes a document, draws its fields,
 * queues what a person does in the dialog and then calls the menu item. Several cases go on with
 * Undo and Redo, since a whole table has to be a single step.
 */
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/tools/authoring/editmode/testing.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/view/drawing.h"

namespace {

using namespace pellumo::ui;
using testing::EndsWith;
using testing::HasSubstr;

class FieldCopiesTest : public EditModeTest {
protected:
    void makeTable(std::function<void()> steps)
    {
        // Queued first, because the menu item opens the dialog and the steps have to be waiting
        // for it.
        inNextDialog(std::move(steps));
        menu("PeluForm:Forms_PlaceMultipleFields");
    }
    void makeTable(const char* rows, const char* columns)
    {
        makeTable([=] {
            setItem("rows", rows);
            setItem("cols", columns);
            clickItem("OK");
        });
    }
};

TEST_F(FieldCopiesTest, CellsAreNamedByRowAndColumnAndAreOneStep)
{
    newDocument();
    const PDAnnot source = draw("Tx", "A");
    // A direction with one cell gets no number: 2 by 1 gives A.0 and A.1. With 2 by 2 the row
    // comes before the column, so A.0.1 is the second cell of the first row.
    for (const auto& [rows, columns, names] :
        std::initializer_list<std::array<const char*, 3>>{{"2", "1", "A.0 A.1"},
            {"1", "3", "A.0 A.1 A.2"}, {"2", "2", "A.0.0 A.0.1 A.1.0 A.1.1"}}) {
        pick({source});
        makeTable(rows, columns);
        EXPECT_EQ(namesOn(0), names);
        menu("Undo");
        menu("Redo");
        EXPECT_EQ(namesOn(0), names);
        // Leaves A alone on the page again, so the next size starts from the same field.
        menu("Undo");
        EXPECT_EQ(namesOn(0), "A");
    }
    // A single cell needs no number, and the name stays A.
    makeTable("1", "1");
    EXPECT_EQ(namesOn(0), "A");
}

TEST_F(FieldCopiesTest, EachCellCalculatesFromItsOwnFields)
{
    newDocument();
    // Gives the widget a new AA dictionary with the script under C, in place of one it may have
    // had.
    const auto calculate = [&](PDAnnot widget, const char* script) {
        const CosObj actions = Cos.newDictionary(PDModel.getCosDoc(document), false, 1);
        Cos.putDictEntry(PDModel.getAnnotCosObj(widget), "AA"_atom, actions);
        Cos.putDictEntry(actions, "C"_atom,
            PDModel.getActionCosObj(
                NewJavaScriptAction(PDModel.getCosDoc(document), CAS::Text::fromBytes(script))));
    };
    // A bar follows each script, so an empty one would still show in the joined text.
    const auto scripts = [&](std::initializer_list<const char*> names) {
        std::string all;
        for (const char* name : names)
            all += GetJavaScriptText(GetTriggerAction(field(name)->getDict(), "C"_atom, true))
                       .utf8()
                + "|";
        return all;
    };
    const PDAnnot a = draw("Tx", "A"), b = draw("Tx", "B", 100, 670),
                  sum = draw("Tx", "S", 100, 640), own = draw("Tx", "own", 100, 610);
    // These two are not picked. Their scripts name A, which the command turns into the parent of
    // A.0 and A.1.
    calculate(draw("Tx", "all", 300, 610), "AFSimple_Calculate('SUM', new Array('A', 'B'))");
    calculate(draw("Tx", "one", 300, 640), "event.value = getField('A').value");
    const std::string total = "AFSimple_Calculate(\"SUM\", new Array (\"A\", \"B\"));";
    calculate(sum, total.c_str());
    calculate(own, "event.value = getField('A').value");
    pick({a, b, sum, own});
    std::string note;
    person().answerAlert = [&](const Alert& alert) {
        note += alert.message;
        return AlertAnswer{};
    };
    makeTable("2", "1");
    // Listed are the scripts that read the value of A itself. The picked field "own" is copied
    // with its script, so both of its cells are named.
    EXPECT_THAT(note, EndsWith("old one:\none\nown.0\nown.1")); // "all" sums the groups
    // S is picked together with A and B, so the sum in the first row names A.0 and B.0 and that in
    // the second A.1 and B.1.
    const std::string inCells = "AFSimple_Calculate(\"SUM\", new Array (\"A.0\", \"B.0\"));|"
                                "AFSimple_Calculate(\"SUM\", new Array (\"A.1\", \"B.1\"));|";
    EXPECT_EQ(scripts({"S.0", "S.1"}), inCells);
    menu("Undo");
    EXPECT_EQ(scripts({"S"}), total + "|");
    menu("Redo");
    EXPECT_EQ(scripts({"S.0", "S.1"}), inCells);
}

TEST_F(FieldCopiesTest, TheTableIsSizedAndNudgedWithinThePage)
{
    newDocument();
    const PDAnnot source = draw("Tx", "A");
    // Makes the field 100.25 wide and 20 high, with its right side at 599.25.
    resizeSelection(view,
        {fixedFromInt(499), fixedFromInt(700), fixedFromInt(599) + fixedOne / 4,
            fixedFromInt(680)});
    makeTable([&] {
        // A second column would need another 100.25 to the right of the field, so the number of
        // columns cannot be set.
        EXPECT_EQ(refusalOf([] { setItem("cols", "2"); }), "the number 'cols' is disabled");
        setItem("rows", "3");
        setItem("heig", "120");
        // One nudge takes the right side from 599.25 to 600.25, and there is no room for another.
        clickItem("rite");
        EXPECT_EQ(refusalOf([] { clickItem("rite"); }), "the button 'rite' is disabled");
        // The cells have to show on the page while the dialog is still open, so the page is drawn
        // before OK is clicked.
        PeluView.drawNow(pageView);
        EXPECT_THAT(pellumo::view::drawnOn(pageView),
            testing::Contains(testing::Field(
                &pellumo::graphics::DrawCall::rect, DeviceRect{500, 200, 600, 220})));
        clickItem("OK");
    });
    EXPECT_EQ(rectOf(source), "500 680 600.25 700");
    // Three rows in a height of 120, each 20 high, stand (120 - 20) / 2 = 50 apart, so the top of
    // the third is at 700 - 100 = 600.
    EXPECT_EQ(rectOf(widgetsOn(0).at(2)), "500 580 600.25 600");
    // The nudge goes back together with the copies, while the resizing before them stays.
    menu("Undo");
    EXPECT_EQ(rectOf(source), "499 680 599.25 700");
}

TEST_F(FieldCopiesTest, NothingChangesUnlessEverySourceCanHaveItsName)
{
    newDocument();
    std::string deep = "d";
    // Gives the name maxFieldLevels - 1 levels. The number of a cell would add one more, and that
    // is refused.
    for (int level = 1; level < maxFieldLevels - 1; ++level)
        deep += ".d";
    pick({draw("Tx", "A"), draw("Tx", deep)});
    EXPECT_NE(refusalOf([&] { makeTable("2", "1"); }), "");
    // A could have been copied by itself, but it keeps its name too when the other source is
    // refused.
    EXPECT_EQ(namesOn(0), "A " + deep);
    // A second widget of the same name makes the menu item itself refuse, so no steps are queued
    // here.
    draw("Tx", "A");
    EXPECT_THAT(
        refusalOf([] { menu("PeluForm:Forms_PlaceMultipleFields"); }), HasSubstr("appear once"));
}

TEST_F(FieldCopiesTest, TheRangeOfDuplicatesIsGivenByLabels)
{
    newDocument({0, 0, 0, 0, 0});
    const CosDoc objects = PDModel.getCosDoc(document);
    // The five pages are labelled iv, v, vi, App-A and App-B. The ranges sit in a child node, so
    // the tree has to be followed through Kids.
    Cos.putDictEntry(Cos.getDocRoot(objects), "PageLabels"_atom,
        pellumo::cos::ObjectParser{
            *objects, "<</Kids [<</Nums [0 <</S /r /St 4>> 3 <</S /A /P (App-)>>]>>]>>", 0}
            .parse()
            .handle());
    draw("Tx", "name", 100, 700, 2);
    inNextDialog([] {
        EXPECT_EQ(valueOf("frm1") + " " + valueOf("toto"), "iv App-B");
        clickItem("from");
        // No page is labelled x, vi comes after v, and 6 is beyond the five pages.
        for (const auto& [from, to] : {std::pair{"x", "vi"}, {"vi", "v"}, {"1", "6"}}) {
            setItem("frm1", from);
            setItem("toto", to);
            EXPECT_THAT(refusalOf([] { clickItem("OK"); }), HasSubstr("Enter page numbers"))
                << from;
        }
        // No label reads 2, so it counts as the second page. App-A is the fourth.
        setItem("frm1", "2");
        setItem("toto", "App-A");
        clickItem("OK");
    });
    menu("PeluForm:Forms_DuplicateField");
    // Pages 2 to 4 have the indexes 1 to 3. Index 2 held the field from the start and gets no
    // second one.
    for (int index = 0; index < 5; ++index)
        EXPECT_EQ(namesOn(index), index > 0 && index < 4 ? "name" : "") << index;
}

}
