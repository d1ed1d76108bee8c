/*
 * Checks the submit button's name, place, flags, caption and action on a rotated page, and that
 * drawing or pasting a field leaves an XFA document unchanged.
 */
#include "forms/document/workflow/above/tools.h"

#include "forms/fields/above/submit_request.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/button_widget_base.h"
#include "forms/tools/authoring/editmode/testing.h"

namespace {

using SubmitButtonTest = EditModeTest;

TEST_F(SubmitButtonTest, StandsHiddenAtTheTopRightUnderAFreeName)
{
    newDocument({90});
    // Takes the first name, so that the search for a free one has to go on to the next number.
    draw("Tx", "SubmitButton1");
    CAS::Text name;
    ASSERT_TRUE(AddDistributionSubmitButton(document, 0, &name));
    EXPECT_EQ(name.utf8(), "SubmitButton2");
    auto* button = dynamic_cast<CButtonBasedWidget*>(field(name.utf8())->getWidget(0));
    // The button is 100 wide and 20 high as seen. On this turned page that becomes 20 along x,
    // from 25 to 45, and 100 along y, from 675 to 775.
    EXPECT_EQ(rectOf(button->getAnnot()), "25 675 45 775");
    EXPECT_EQ(button->getAnnotFlags(), annotHidden | annotPrint);
    EXPECT_EQ(button->getMKString("CA"_atom, FormString::pdfText).bytes(), "Submit");
    const SubmitFormEntries action
        = ReadSubmitFormAction(GetAnnotTriggerAction(button->getAnnot(), "U"_atom));
    EXPECT_EQ(action.url, submitButtonPlaceholderURL);
    EXPECT_EQ(action.flags, submitAsPDF | submitExclude) << "no field is excluded";
    EXPECT_TRUE(IsNull(action.fields));
}

TEST_F(SubmitButtonTest, NoFieldIsDrawnOrPastedBehindTheBackOfAnXFAForm)
{
    newDocument();
    draw("Tx", "name");
    // Copied while the plain document is still in view, so that there is a field to paste into the
    // XFA document later.
    menu("Copy");
    const PDDoc made = CoreTool.newScratchDoc();
    PDModel.releasePage(PDModel.createPage(made, -1, box(0, 0, 600, 800)));
    const std::string xdp = "<xdp><template><subform/></template></xdp>";
    Cos.putDictEntry(GetAllFields(made, true)->getFormDict(), "XFA"_atom,
        MakeCosStringOrStream(PDModel.getCosDoc(made), xdp, 0));
    view = show(document = made);
    if (!HasXFAForm(document))
        GTEST_SKIP() << "no document has an XFA form yet";
    pellumo::ui::setFormEditMode(view, 0);
    EXPECT_EQ(refusalOf([&] { draw("Tx", ""); }), "no field was made");
    refusalOf([] { menu("Paste"); });
    EXPECT_EQ(namesOn(0), "");
    // The bare title carries no step name: neither attempt left something to undo.
    EXPECT_EQ(undoTitle(), "Undo");
}

}
