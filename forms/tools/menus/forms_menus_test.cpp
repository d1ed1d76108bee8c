#include "forms/tools/menus/forms_menus.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "pellumo/model/testing.h"
#include "pellumo/ui/menus.h"
#include "pellumo/view/input.h"

using namespace pellumo;

namespace {

class FormsMenusTest : public ModelTest {
protected:
    static void SetUpTestSuite()
    {
        ModelTest::SetUpTestSuite();
        RegisterFormsMenusAndTools();
        view::runIdle(); // the host builds its toolbars
    }
};

}

TEST_F(FormsMenusTest, FieldToolsWorkOnADocumentThatIsNotPreviewed)
{
    const MenuItem checkBox = ui::findMenuItem("CheckBox");
    EXPECT_FALSE(ui::choose(checkBox)) << "no document is open";
    EXPECT_FALSE(ui::isShown(ui::findMenuItem("PeluForm:Forms_CreateFormFromFile")));

    const ViewDoc view = PeluView.openDocWindow(openForm("libreoffice.pdf"), nullptr);
    EXPECT_TRUE(ui::choose(checkBox));
    EXPECT_TRUE(ui::isMarked(checkBox));
    EXPECT_FALSE(ui::isMarked(ui::findMenuItem("ZqSig")));
    EXPECT_EQ(PeluView.getToolType(PeluView.getActiveTool()), Core.atomFromString("CheckBox"));

    PeluViewUserInterface.setFormEditMode(view, 1);
    EXPECT_FALSE(ui::choose(checkBox));
    PreviewLayoutCommand(nullptr); // already there
    EXPECT_TRUE(InPreviewMode(nullptr));
}

TEST_F(FormsMenusTest, TheEditItemIsNamedAfterWhatItWouldDo)
{
    const ViewDoc view = PeluView.openDocWindow(openForm("libreoffice.pdf"), nullptr);
    const MenuItem item = ui::findMenuItem("PeluForm:Forms_EditFormInPellumo");
    PeluView.isMenuItemEnabled(item);
    EXPECT_EQ(ui::titleOf(item), "Add or Edit Fields...");
    PeluViewUserInterface.setFormEditMode(view, 0);
    PeluView.isMenuItemEnabled(item);
    EXPECT_EQ(ui::titleOf(item), "Close Form Editing");
}

TEST_F(FormsMenusTest, TheToolbarHasItsButtons)
{
    const ViewDoc view = PeluView.openDocWindow(openForm("libreoffice.pdf"), nullptr);
    PeluViewUserInterface.setFormEditMode(view, 0);
    EXPECT_EQ(ui::describeToolbar(PeluView.getToolbar("HiddenForms")),
        "[Tx] Text Field\n"
        "[CheckBox] Check Box\n"
        "[RadioButton] Radio Button\n"
        "[ListBox] List Box\n"
        "[ComboBox] Dropdown List\n"
        "[Button] Button\n"
        "[Sig] Digital Signature\n"
        "[Barcode] Barcode\n"
        "[PeluForm:PreviewLayout] Preview\n"
        "[PeluForm:Distribute] Distribute\n");
}
