/*
 * Drives the warning dialogs over a sample document and checks their pictures, layout, answers and
 * remembered choices. Each step given to inNextDialog is set before the Run call whose dialog it
 * is meant for, because that call doesn't return until the dialog has closed.
 */
#include "forms/tools/dialogs/warnings/save_warnings.h"

#include "forms/document/workflow/open_documents.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/testing/replaced.h"
#include "pellumo/ui/testing.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

struct SaveWarnings : DialogTest {
    void SetUp() override
    {
        DialogTest::SetUp();
        // Puts the stored choice back, so that this warning opens even after a test that confirmed
        // it for good.
        PeluView.setAlertChoice("warnFormSaveBlankCopy", 0);
        state = GetOpenDocuments().getDocStateForView(open("resources/sample.pdf"));
    }
    void tickAndPress(const char* button)
    {
        inNextDialog([=] {
            setItem("chkb", "on");
            clickItem(button);
        });
    }

    DocFormState* state = nullptr;
};

}

TEST_F(SaveWarnings, TellWhyAndAreSilencedByTheirKey)
{
    inNextDialog([] { EXPECT_THAT(describeWindows(), HasSubstr("C_NoSave_Xl_N.png")); });
    RunNoSaveWarning(*state, NoSaveWarning::inAttachment);
    // Cancel goes first: its tick must not be stored, so that the dialog opens again for OK, whose
    // tick is.
    for (const char* button : {"Cancel", "OK"}) {
        tickAndPress(button);
        RunNoSaveWarning(*state, NoSaveWarning::inPortfolio);
    }
    bool shown = false;
    // The silenced warning opens no dialog, so the step stays waiting and runs in the next one
    // that does. That is the blank copy warning, which has a key of its own and is not silenced.
    inNextDialog([&] { shown = true; });
    RunNoSaveWarning(*state, NoSaveWarning::inAttachment);
    EXPECT_FALSE(shown);
    RunSaveBlankCopyWarning(*state);
    EXPECT_TRUE(shown);
}

TEST_F(SaveWarnings, OnlyAConfirmedBlankCopyIsRemembered)
{
    inNextDialog([] {
        const DialogItem cancel = &findControl("cbtn");
        const DialogItem note = UITCORE.getItemById(UITCORE.getItemParentDialog(cancel), "hcls"_id);
        EXPECT_EQ(UITCORE.getItemBounds(cancel).right, UITCORE.getItemBounds(note).right);
        EXPECT_LT(findControl("ebtn").frame.right, findControl("cbtn").frame.left);
    });
    RunEmailBlankCopyWarning(*state);

    for (const auto& [run, button] :
        {std::pair{&RunSaveBlankCopyWarning, "sbtn"}, {&RunEmailBlankCopyWarning, "ebtn"}}) {
        tickAndPress("cbtn");
        EXPECT_FALSE(run(*state));
        EXPECT_FALSE(run(*state)); // closed
        tickAndPress(button);
        EXPECT_TRUE(run(*state));
        // No step is set for this call: true can come only from the choice stored by the
        // confirmation before it.
        EXPECT_TRUE(run(*state));
    }
}

TEST_F(SaveWarnings, AFormThatCannotBePrintedIsShownOnRequest)
{
    inNextDialog([] { EXPECT_FALSE(findControl("pbtn").isShown()); });
    RunSaveBlankCopyWarning(*state);

    // Makes another document the active one, so that the check after "pbtn" shows that the form's
    // own view was brought back.
    open("resources/letter.pdf");
    // Refuses only one of the two printing operations, which must be enough for the bulb and the
    // button to appear.
    const pellumo::Replaced printsBadly{PDModel.checkDocPermission,
        [](PDDoc, std::int32_t, std::int32_t operation, void*) -> std::int32_t {
            return operation == printWellOperation;
        }};
    inNextDialog([&] {
        EXPECT_THAT(describeWindows(), HasSubstr("C_Info_Xl_N.png"));
        clickItem("pbtn");
        EXPECT_EQ(PeluView.getActiveViewDoc(), state->getViewDoc());
        clickItem("sbtn");
    });
    EXPECT_TRUE(RunSaveBlankCopyWarning(*state));
}
