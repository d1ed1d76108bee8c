/*
 * Carries out what the create-form wizard was asked for, in steps run from the host's idle time.
 * Each Schedule function registers an action through whenIdle, and runOnce takes it off the idle
 * list before running it. Editing a document opens it, passes it through a chain of checks and
 * then enters edit mode, directly for a known form and otherwise through BeginFormEditing in a
 * later idle call; a successful scan ends up there too. Memory handed over as client data belongs
 * to the action that receives it, and a step that fails ends the chain.
 */
#include "forms/tools/dialogs/wizard/form_creation.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/online/desktop_app.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/core.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/virezize.h"

#include <memory>

namespace {

constexpr std::int32_t firstActionPeriod = 20, followUpPeriod = 10;
constexpr std::uint32_t docNeedsSave = 2;
constexpr std::uint16_t editLayout = 0;
constexpr int knownForm = 2, cirrovaneForm = 3; // state codes

template <IdleProc action> void runOnce(void* clientData)
{
    // Unregistered before the action runs: an alert or a save dialog inside it could let the host
    // go idle again and start the same action a second time. The action may also free clientData,
    // which is needed here to name the registration.
    PeluView.unregisterIdleProc(hostCallback<runOnce<action>>(), clientData);
    action(clientData);
}

template <IdleProc action> void whenIdle(std::int32_t period, void* clientData = nullptr)
{
    PeluView.registerIdleProc(hostCallback<runOnce<action>>(), clientData, period);
}

DocFormState* stateOf(ViewDoc view)
{
    return GetOpenDocuments().getDocStateForView(view);
}

// Changing existing fields and adding new ones are separate permissions, and both are required.
bool allowsFormChanges(ViewDoc view)
{
    return PeluView.checkDocPermission(view, permissionForm, modifyOperation)
        && PeluView.checkDocPermission(view, permissionForm, createOperation);
}

// Only the answer 2 counts as a refusal.
bool agreesToSave(UIStringId question)
{
    constexpr int cancel = 2;
    return AskWithTwoButtonsByCode(nullptr, question, IDS_SAVE, IDS_CANCEL_BUTTON, questionIcon)
        != cancel;
}

void BeginFormEditing(void*)
{
    // Taken before the command runs, so all that follows concerns the document that was active
    // then.
    const ViewDoc view = PeluView.getActiveViewDoc();
    ExecuteFieldDetectionCommand();
    if (!view)
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_FAIL_CREATE_FORM);
    if (!allowsFormChanges(view))
        return ShowAlertByCode(nullptr, IDS_ERROR_FORM_SECURITY);
    // Marks the document as needing a save; getSavedActiveFile looks for this flag as well as for
    // docModified.
    PDModel.setDocFlags(PeluView.getPDFDocument(view), docNeedsSave);
    PeluViewUserInterface.setFormEditMode(view, editLayout);
    if (DocFormState* state = stateOf(view)) {
        // Comes before the update of the user interface, so that this isn't drawn from what the
        // state knew before the fields were detected.
        state->forgetKind();
        PeluViewUserInterface.updateDocumentUI(view, false);
    }
}

// The active document's file, with all changes in it. False when the person was told why not.
bool getSavedActiveFile(CAS::Path& path)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    const auto fail = [](ViewDoc owner) {
        ShowAlertByCode(owner, IDS_CREATE_FORM_ERR_FAIL_CREATE_FORM);
        return false;
    };
    if (!view)
        return fail(nullptr);
    const PDDoc document = PeluView.getPDFDocument(view);
    // Either flag is enough to ask for a save. Declining it, or a save that fails, shows the alert
    // and gives false, so the caller needs no alert of its own.
    if (PDModel.getDocFlags(document) & (docModified | docNeedsSave)) {
        if (!agreesToSave(IDS_CREATE_FORM_INSTRUCTION_SAVE))
            return fail(nullptr);
        if (!PeluView.saveDoc(view))
            return fail(view);
    }
    // Read after the save, so that it is the file the document has now.
    path.fromFile(PDModel.getDocFile(document));
    return true;
}

ViewDoc openOnScreen(const CAS::Path& path)
{
    if (!path.hasPath())
        return nullptr;
    const CAS::Text title = path.getNameAsText(CAS::PathName::deviceIndependentText);
    OpenDocParams params;
    // Sets the byte at offset 128 of the whole structure. The index counts from the start of
    // unused, so that member's own offset is taken off: if it began at 40, the index would be 88.
    params.unused[128 - offsetof(OpenDocParams, unused)] = std::byte{1};
    return PeluView.openFileAsViewDoc(
        path.handle(), path.fileSystem(), title.isEmpty() ? nullptr : title.handle(), &params);
}

// A form that was sent out to be filled in is edited only once it is saved as one that wasn't.
bool releaseForEditing(ViewDoc view, DocFormState& state)
{
    constexpr std::uint32_t released = 1, distributed = 3;
    // Nothing is asked or saved unless the form is in the distributed state.
    if (state.getWorkflowState() != distributed)
        return true;
    if (!agreesToSave(IDS_CREATE_FORM_FROM_DIST))
        return false;
    {
        // The block ends the guard's life before docModified is cleared below.
        const DocFlagsGuard flags{view};
        state.setWorkflowState(released);
        if (!PeluView.saveDoc(view)) {
            // A failed save puts the old state back, so the open document doesn't claim a release
            // that its file lacks.
            state.setWorkflowState(distributed);
            return false;
        }
    }
    PDModel.clearDocFlags(PeluView.getPDFDocument(view), docModified);
    return true;
}

void OpenDocumentForFormEditing(void* ownPath)
{
    // Takes ownership of the copy made by ScheduleFormEditing, so it is freed on every return.
    // Null means the active document.
    const std::unique_ptr<CAS::Path> given{static_cast<CAS::Path*>(ownPath)};
    CAS::Path active;
    // Silent, because getSavedActiveFile has already told the person.
    if (!given && !getSavedActiveFile(active))
        return;
    const ViewDoc view = openOnScreen(given ? *given : active);
    if (!view)
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_FAIL_CREATE_FORM);
    const PDDoc document = PeluView.getPDFDocument(view);
    DocFormState* state = stateOf(view);
    if (state && !releaseForEditing(view, *state))
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_CANNOT_EDIT);
    // Refreshed after the release above, which may have changed the workflow state. A document
    // without a state gets 0, which matches neither of the codes tested below.
    const int stateCode = state ? state->refreshState() : 0;
    // These forms stay open on the screen but are not switched to form editing, and no alert is
    // shown.
    if (HasXFAForm(document) || stateCode == cirrovaneForm)
        return;
    if (!allowsFormChanges(view) || !CanEditFormFields(document, view))
        return ShowAlertByCode(nullptr, IDS_ERROR_FORM_SECURITY);
    if (IsPortfolio(document))
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_PROTFOLIO);
    if (!CanEnterFormEditing(view))
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_CANNOT_EDIT);
    if (!MayEditIfSigned(view))
        return;
    // A known form has its fields already and skips the detection. Other documents go through
    // BeginFormEditing, which isn't given the view and works on whichever document is active by
    // then.
    if (stateCode == knownForm)
        PeluViewUserInterface.setFormEditMode(view, editLayout);
    else
        whenIdle<BeginFormEditing>(followUpPeriod);
}

bool GetScanTable()
{
    HostTable& table = VirezizeTable::routines;
    // The table is fetched on first use and kept in the static routines, so later calls find it
    // there. The answer is tested again because fetching can fail.
    if (!PeluSupport.isTableAvailable(table))
        table = Core.getTable(CAS::Text::fromBytes(VirezizeTable::name).toAtom(), 0x20000);
    return PeluSupport.isTableAvailable(table);
}

void OnScanDone(void* ownRequest)
{
    // Takes over the request that StartScanForForm allocated and frees it on both paths.
    const HostMemory<ScanRequest> request{static_cast<ScanRequest*>(ownRequest)};
    // A scanner may also tell of a failure by clearing the first word.
    if (request->done && request->result)
        whenIdle<BeginFormEditing>(followUpPeriod);
    else
        ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_FAIL_CREATE_FORM_SCAN);
}

void StartScanForForm(void*)
{
    if (!GetScanTable())
        return ShowAlertByCode(nullptr, IDS_CREATE_FORM_ERR_FAIL_CREATE_FORM_SCAN);
    // Comes from the host's allocator because OnScanDone gives it back through HostMemory. It
    // can't be a local: the request has to last until the scan reports that it is done.
    void* memory = PeluSupport.allocMemory(sizeof(ScanRequest));
    if (!memory)
        raiseHostError(errOutOfMemory);
    Virezize.scanDocument(new (memory) ScanRequest{hostCallback<runOnce<OnScanDone>>()});
}

void LaunchFormsDesktopApp(void*)
{
    LaunchDesktopApp({});
}

void ShowRuraravoFormWarning(void*)
{
    ShowCirrovaneFormwrightWarning();
}

}

void ScheduleDesktopAppLaunch()
{
    whenIdle<LaunchFormsDesktopApp>(firstActionPeriod);
}

void ScheduleRuraravoFormWarning()
{
    whenIdle<ShowRuraravoFormWarning>(firstActionPeriod);
}

void ScheduleScanForForm()
{
    whenIdle<StartScanForForm>(firstActionPeriod);
}

void ScheduleFormEditing(const CAS::Path* file)
{
    // Copies the path because the caller's one belongs to a wizard that is gone when the action
    // runs. OpenDocumentForFormEditing deletes the copy.
    whenIdle<OpenDocumentForFormEditing>(firstActionPeriod, file ? new CAS::Path{*file} : nullptr);
}
