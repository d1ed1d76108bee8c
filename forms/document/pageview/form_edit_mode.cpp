/*
 * Enters, leaves and reports form-edit mode for the menu. The mode itself is kept by the host and
 * read through GetFormEditMode() at each call, so nothing here can get out of step with it.
 * Commands that change it first ask editableState(), which rules out null views and XFA forms.
 * EditFormCommand() switches the mode on or off, while the two layout commands choose what is
 * shown within it.
 */
#include "forms/document/pageview/form_edit_mode.h"

#include "forms/fields/above/workflow.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::uint16_t editLayout = 0;
constexpr std::uint16_t previewLayout = 1;

// Null for a form that is edited in the Cirrovane Formwright.
FormInWorkflow* editableState(ViewDoc view)
{
    // The kind is determined afresh by refreshState() at each call.
    FormInWorkflow* state = view ? GetFormInWorkflow(view) : nullptr;
    return state && state->refreshState() != FormKind::xfaForm ? state : nullptr;
}

void nameEditFormItem(bool inEditMode)
{
    const MenuItem item
        = PeluView.acquireMenuItem(PeluView.getMenubar(), "PeluForm:Forms_EditFormInPellumo");
    if (!item)
        return;
    PeluView.setMenuItemTitle(item,
        MakeUIStringText(inEditMode ? IDS_FORM_MENU_EXIT_FORM_MODE : IDS_FORM_MENU_EDIT_FORM)
            .handle());
    PeluViewUserInterface.setMenuItemIcon(item,
        GetResourceImage(
            inEditMode ? "A_CloseFormEditing_16x16_N.png" : "A_EditInFormwright_Sm_N.png"));
    // Balances acquireMenuItem(); the early return above has nothing to release.
    PeluView.releaseMenuItem(item);
}

void enterEditMode(ViewDoc view, FormInWorkflow* state)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    PeluView.clearSelection(view, true);
    // Has to precede any use of the state, which belongs to the view.
    if (PeluView.findViewDoc(document) != view) // the script of an open entry has closed it
        return;
    const DocFlagsGuard guard{view};
    const bool wasDistributed = state->getWorkflowState() == WorkflowState::distributedForm;
    // A distributed form counts as finished just while the host switches modes, and gets its state
    // back below.
    if (wasDistributed)
        state->setWorkflowState(WorkflowState::finished);
    PeluViewUserInterface.setFormEditMode(view, editLayout);
    if (wasDistributed)
        state->setWorkflowState(WorkflowState::distributedForm);
}

// Also enters the mode if it is off. If the wanted layout is already shown, the host isn't called.
void switchLayout(bool preview)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    if (!editableState(view))
        return;
    const FormEditMode mode = GetFormEditMode(view);
    if (!mode.active || mode.preview != preview)
        PeluViewUserInterface.setFormEditMode(view, preview ? previewLayout : editLayout);
}

}

FormEditMode GetFormEditMode(ViewDoc view)
{
    std::uint16_t bits = 0;
    if (!view || !PeluViewUserInterface.getFormEditMode(view, &bits))
        return {};
    // Being active follows from the host's answer, not from a bit: 0 means active with neither
    // extra, 3 means preview with field tools.
    return {true, (bits & 1) != 0, (bits & 2) != 0};
}

bool MayEditIfSigned(ViewDoc view)
{
    constexpr int yes = 1;
    // The question is put only if there is a signed field; any answer but yes counts as a refusal.
    return !HasSignedField(PeluView.getPDFDocument(view))
        || AskYesNo(view, MakeUIStringTextByKey("$$$/Forms/EditSigned"), true) == yes;
}

bool EditFormCommand(ViewDoc view, bool showAlerts)
{
    if (!view)
        return false;
    FormInWorkflow* state = editableState(view);
    if (!state) {
        if (showAlerts)
            ShowCirrovaneFormwrightWarning();
        return false;
    }
    // Checked for leaving as well as entering. The question about signatures comes only on
    // entering, and declining it gives false without a further alert.
    if (CanEnterFormEditing(view) && PeluViewUserInterface.canOpenFormEditing(view, true, 4)) {
        if (GetFormEditMode(view).active)
            PeluViewUserInterface.leaveFormEditMode(view);
        else if (!MayEditIfSigned(view))
            return false;
        else
            enterEditMode(view, state);
        return true;
    }
    if (showAlerts)
        ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_CANNOT_EDIT);
    return false;
}

void EditActiveFormCommand(void*)
{
    EditFormCommand(PeluView.getActiveViewDoc(), true);
}

bool EditFormItemEnabled(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    // With no document open, the item keeps its last title and icon.
    if (view)
        nameEditFormItem(GetFormEditMode(view).active);
    return CanEnterFormEditing(view);
}

bool InFormEditMode(void*)
{
    return GetFormEditMode(PeluView.getActiveViewDoc()).active;
}

void EditLayoutCommand(void*)
{
    switchLayout(false);
}

void PreviewLayoutCommand(void*)
{
    switchLayout(true);
}

bool InPreviewMode(void*)
{
    return GetFormEditMode(PeluView.getActiveViewDoc()).preview;
}

bool LayoutViewShown(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    const FormEditMode mode = GetFormEditMode(view);
    // Testing preview alone would not do, since it is false outside the mode, too.
    return editableState(view) && mode.active && !mode.preview;
}
