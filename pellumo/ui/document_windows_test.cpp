/*
 * Checks that form edit mode and the selection of widgets belong to one document, and that the
 * active tool follows the document in front. The fixture opens a window on a scratch document with
 * one page, and newWidget puts fields on that page.
 */
#include "pellumo/ui/document_windows.h"

#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/testing/host_test.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/view.h"

namespace pellumo::ui {
namespace {

struct DocumentWindowsTest : HostTest {
    // The order of the members matters: the page is made in pdf, and the window opens on it
    // afterwards.
    PDDoc pdf = model::newScratchDoc();
    PDPage page = model::createPage(pdf, -1, {0, fixedFromInt(800), fixedFromInt(600), 0});
    ViewDoc document = view::openDocWindow(pdf, nullptr);

    PDAnnot newWidget()
    {
        return model::createPageAnnot(page, -1, internAtom("Widget"), {0, fixedOne, fixedOne, 0});
    }
    ~DocumentWindowsTest() override
    {
        // The page is released while its document is still open.
        model::releasePage(page);
        view::closeDoc(document);
    }
};

TEST_F(DocumentWindowsTest, FormEditModeBelongsToTheDocument)
{
    // Starts at 9, so the 0 below proves that mode is written even when the answer is false.
    std::uint16_t mode = 9;
    EXPECT_FALSE(getFormEditMode(document, &mode));
    EXPECT_EQ(mode, 0);
    setFormEditMode(document, 0);
    EXPECT_TRUE(getFormEditMode(document, &mode));
    EXPECT_EQ(mode, 2) << "field tools, no preview";
    EXPECT_EQ(getToolType(getActiveTool()), internAtom("Authoring"));
    setFormEditMode(document, 1);
    EXPECT_TRUE(getFormEditMode(document, &mode));
    // The second argument of setFormEditMode shows in the lowest bit: 0 gave 2 above, and 1 sets
    // it.
    EXPECT_EQ(mode & 1, 1);

    ViewDoc other = view::openDocWindow(model::newScratchDoc(), nullptr);
    EXPECT_FALSE(getFormEditMode(other, nullptr));
    selectWindow(getViewDocWindow(document));
    EXPECT_EQ(view::getActiveViewDoc(), document);
    setFormEditMode(document, 0);
    selectWindow(getViewDocWindow(other));
    EXPECT_FALSE(getToolFlag(getActiveTool())) << "it can't be filled in";
    // With the other one closed, the first document is in front again and its tool is back.
    view::closeDoc(other);
    EXPECT_EQ(getToolType(getActiveTool()), internAtom("Authoring"));
    leaveFormEditMode(document);
    EXPECT_FALSE(getFormEditMode(document, nullptr));
}

TEST_F(DocumentWindowsTest, SelectedWidgetsAreASelectionOfTheDocument)
{
    PDAnnot chosen = newWidget();
    PDAnnot other = newWidget();
    // There are two widgets, but none is selected yet.
    EXPECT_FALSE(canEditFieldProperties(document));
    selectAnnots(document, {chosen});
    EXPECT_EQ(view::getSelectionType(document), internAtom("Authoring"));
    EXPECT_TRUE(isAnnotSelected(document, chosen));
    EXPECT_FALSE(isAnnotSelected(document, other));
    leaveAuthoringUI(document, false);
    EXPECT_FALSE(isAnnotSelected(document, chosen));
}

}
}
