/*
 * Runs scripts on small laid-out forms and checks what the next pass leaves behind. The node tests
 * compare ids, damage marks and printed pages: a form repaired by runLayout(false) has to print
 * the same as printAfresh() gives. Damage marks and removed ids build up until they are cleared,
 * so the tests that read them clear them first. The last test drives XFAPageCounts alone, without
 * a form.
 */
#include "forms/xfa/layout/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <algorithm>

namespace {

using namespace XFATesting;
using Node = XFALiveLayoutNodeImpl;

Node& nodeOf(const LaidOutForm& form, const std::string& expression)
{
    return Node::of(*form.layout->getFirstLayoutNode(form.at(expression)));
}

std::string words(std::size_t count)
{
    std::string text;
    while (count-- > 0)
        text += "word ";
    return text;
}

// Five rows of 100pt, two of which fit on a page, so three pages; the hidden field after them is
// there to be shown later.
const std::string rows
    = "<subform name='Row' layout='position'><occur min='0' initial='5' max='-1'/>"
      "<field name='f' w='50pt' h='100pt'/></subform>"
      "<field name='last' w='50pt' h='10pt' presence='hidden'/>";

}

using LayoutPass = pellumo::PluginTest;

TEST_F(LayoutPass, KeepsTheNodesOfWhatHasntChangedAndTellsOfOthersOnce)
{
    const LaidOutForm form(smallPages + rows, {}, {.root = "layout='tb'"});
    const auto idOf = [&](const std::string& name) { return nodeOf(form, name).getNodeId(); };
    const std::uint32_t first = idOf("Row[0].f"), removed = idOf("Row[1].f"),
                        third = idOf("Row[2].f");
    form.layout->clearRemovedNodeIds();

    form.run("_Row.removeInstance(1)");
    EXPECT_TRUE(form.layout->hasDirtyNodes());
    form.layout->runLayout(false);
    EXPECT_FALSE(form.layout->hasDirtyNodes());
    EXPECT_EQ(idOf("Row[0].f"), first);
    // The third row has moved up to index 1 and has kept its node, so its id is the same under the
    // new name.
    EXPECT_EQ(idOf("Row[1].f"), third);
    EXPECT_EQ(form.layout->findNodeById(third).get(), &nodeOf(form, "Row[1].f"));
    EXPECT_FALSE(form.layout->findNodeById(removed));
    const auto& ids = form.layout->getRemovedNodeIds();
    EXPECT_EQ(std::ranges::count(ids, removed), 1);
    EXPECT_EQ(std::ranges::count(ids, third), 0);

    // A full pass keeps no nodes, so the one with the id third ends as well, while the id from
    // before isn't told again.
    form.layout->runLayout(true);
    EXPECT_EQ(std::ranges::count(ids, removed), 1);
    EXPECT_EQ(std::ranges::count(ids, third), 1);
}

TEST_F(LayoutPass, LeavesOutNewRowsAsLongAsTheyAreHidden)
{
    const LaidOutForm form(smallPages
            + "<subform name='Row' layout='position' presence='hidden'><occur min='0' initial='1' "
              "max='-1'/>"
              "<field name='f' w='50pt' h='100pt'/></subform>",
        {}, {.root = "layout='tb'"});
    // The first script adds a row that is hidden like the one before it, the second shows it;
    // after each the repaired form has to match a fresh one.
    for (const char* script : {"_Row.addInstance(1)", "Row[1].presence = \"visible\""}) {
        form.run(script);
        form.layout->runLayout(false);
        EXPECT_FALSE(form.layout->hasDirtyNodes()) << script;
        const std::string repaired = form.print();
        EXPECT_EQ(repaired, form.printAfresh()) << script;
    }
    // Without this, two layouts that both left the row out would pass.
    EXPECT_TRUE(form.layout->getFirstLayoutNode(form.at("Row[1].f")));
}

// A change never leaves the pages other than they are when the form is opened again.
TEST_F(LayoutPass, CutsLongTextsWhereItCutsThemWhenTheFormIsOpened)
{
    const std::string text = "<field name='text' w='100pt' minH='60pt'><ui><textEdit "
                             "multiLine='1'/></ui><font typeface='Liberation Sans'/></field>";
    const std::string above = "<draw name='above' w='100pt' h='230pt'/>";
    const auto write = [](std::size_t count) { return "text.rawValue = \"" + words(count) + "\""; };
    // Each case is the content, a script run before the change, and the change; an empty first
    // script just lays the form out.
    for (const auto& [content, first, change] :
        std::initializer_list<std::tuple<std::string, std::string, std::string>>{
            {above + text, "", write(40)}, // which stood on the second page alone
            {above + "<draw name='title' w='50pt' h='10pt'><keep next='contentArea'/></draw>"
                    + text,
                "", write(40)},
            {above
                    + "<subform layout='table' columnWidths='100pt'><subform layout='row' "
                      "name='row'>"
                    + text + "</subform></subform>",
                "row." + write(100), "above.h = \"150pt\""},
        }) {
        const LaidOutForm form(smallPages + content, {}, {.root = "layout='tb'"});
        // In the third case the row first gets 100 words and then moves up by 80pt, as the draw
        // above it shrinks from 230pt to 150pt.
        for (const std::string& script : {first, change}) {
            form.run(script);
            form.layout->runLayout(false);
        }
        const std::string repaired = form.print();
        EXPECT_EQ(repaired, form.printAfresh()) << content;
    }
}

TEST_F(LayoutPass, SaysWhatIsToBeWrittenAgain)
{
    const LaidOutForm form(smallPages + rows, {}, {.root = "layout='tb'"});
    form.layout->clearDirty();
    EXPECT_FALSE(form.layout->isDirty());

    // One mark for each page, then one for the field in Row[0] and one for that in Row[3];
    // clearing at the end lets each script show only its own damage.
    const auto damageAfter = [&](const std::string& script) {
        form.run(script);
        form.layout->runLayout(false);
        std::string damage;
        for (std::size_t i = 0; i < form.layout->getPageCount(); ++i)
            damage += form.layout->isPageDirty(i) ? "x" : "-";
        for (const char* field : {"Row[0].f", "Row[3].f"})
            damage += nodeOf(form, field).isRenderDamaged() ? " x" : " -";
        form.layout->clearDirty();
        return damage;
    };
    // Row[3] is the second row of the second page, so that page alone is marked.
    EXPECT_EQ(damageAfter("Row[3].f.rawValue = 1"), "-x- - x");
    EXPECT_EQ(damageAfter("Row[0].f.x = \"5pt\""), "x-- x -");
    EXPECT_EQ(damageAfter("Row[0].f.assist.toolTip = \"t\""), "--- - -");
    EXPECT_EQ(damageAfter("last.presence = \"visible\""), "xxx - -"); // the rows stay as they are

    // What is said again changes nothing.
    for (const auto& [presence, changes] :
        {std::pair{"hidden", true}, {"hidden", false}, {"visible", true}}) {
        form.layout->haveContentsChanged = false;
        form.run("last.presence = \"" + std::string(presence) + "\"");
        EXPECT_EQ(form.layout->haveContentsChanged, changes) << presence;
    }
}

TEST_F(LayoutPass, NumbersPagesAndSheetsOverBatches)
{
    XFAPageCounts counts;
    const auto print = [&] {
        const XFAPageCounts::Counts all = counts.getAll();
        return std::to_string(all.pages) + " " + std::to_string(all.lastNumber) + " "
            + std::to_string(all.sheets);
    };
    // Sheets begin with pages 0, 2 and so on: three pages make two sheets.
    const auto layOut = [&](std::size_t pages) {
        counts.clearPages();
        for (std::size_t i = 0; i < pages; ++i)
            counts.addPage(1, i % 2 == 0, 1);
        return print();
    };
    EXPECT_EQ(layOut(3), "3 3 2");
    EXPECT_EQ(layOut(1), "4 4 3");
    EXPECT_EQ(counts.getPageNumber(0, true), 4U);
    // The only page is folded into another.
    counts.removeLastPage(true);
    EXPECT_EQ(print(), "3 3 2");
    counts.requestRelayout(false);
    // The relayout takes the place of the second batch only: 3+2 pages and 2+1 sheets.
    EXPECT_EQ(layOut(2), "5 5 3");
    counts.requestRelayout(true);
    EXPECT_EQ(layOut(2), "2 2 1");
    // A page without a number between others.
    counts.requestRelayout(true);
    counts.clearPages();
    for (const int numbered : {1, 0, 1})
        counts.addPage(numbered, true, 7);
    // The pages get 7, none and 8: the gap uses up no number.
    EXPECT_EQ(counts.getPageNumber(1, false), 0U);
    EXPECT_EQ(counts.getPageNumber(2, false), 8U);
    // The cover has the number 0, and the page behind it is folded into the next.
    counts.requestRelayout(true);
    counts.clearPages();
    counts.addPage(1, true, 0);
    counts.addPage(1, false);
    counts.removeLastPage(false);
    // The cover's 0 still counts as a number, so the next page would go on with 1 and needs no
    // first one.
    EXPECT_FALSE(counts.needsFirstNumber(1));
}
