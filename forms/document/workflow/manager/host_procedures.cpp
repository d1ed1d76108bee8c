/*
 * Carries out the host's commands around data sets and answers its questions about workflows.
 * OfferWorkflowProcedures registers the procedures in one table; the host then calls them with a
 * document and, for some, a list of paths. Where the workflow state matters, it is looked up with
 * stateOf and checked before the work is passed on to the code for responses, archives or servers.
 * Questions come through WfProcQuery, which puts the answer into the host's cabinet and returns
 * whether it has dealt with the question.
 */
#include "forms/document/workflow/manager/host_procedures.h"

#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/tracker/forms_tracker.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/above/responses.h"
#include "forms/host/files/replacement.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/workflow_procs.h"

#include <optional>

namespace {

DocFormState* stateOf(PDDoc document)
{
    return document ? GetOpenDocuments().getDocStateForDocument(document) : nullptr;
}

// Data sets and archives both count as collecting. A null state counts as no workflow, so callers
// may pass the result of stateOf unchecked.
bool isCollecting(const DocFormState* state)
{
    const std::uint32_t workflow = state ? state->getWorkflowState() : WorkflowState::none;
    return workflow == WorkflowState::dataSet || workflow == WorkflowState::archive;
}

std::vector<CAS::Path> copyPaths(FileSystem fileSystem, const Path* paths, std::int32_t count)
{
    // The host's paths mean something only together with their file system, so each is copied with
    // it. A count of zero or less gives an empty list and leaves the array unread.
    std::vector<CAS::Path> copies;
    for (std::int32_t i = 0; i < count; ++i)
        copies.emplace_back(paths[i], fileSystem);
    return copies;
}

bool WfProcIsCollectingDoc(PDDoc document)
{
    return isCollecting(stateOf(document));
}

void WfProcAddReturnedForms(PDDoc dataSet)
{
    if (!isCollecting(stateOf(dataSet)))
        return;
    // Nothing is added when the dialog gives back no files.
    if (const std::vector<CAS::Path> forms = RunAddReturnedFormsDialog(); !forms.empty())
        AddReturnedFormsToDataSet(dataSet, forms);
}

void WfProcResponseData(
    PDDoc dataSet, FileSystem fileSystem, const Path* responses, std::int32_t count)
{
    if (DocFormState* state = stateOf(dataSet); isCollecting(state))
        ExportResponseData(*state, copyPaths(fileSystem, responses, count));
}

void WfProcAddFiles(PDDoc dataSet, FileSystem fileSystem, const Path* files, std::int32_t count)
{
    if (count <= 0 || !isCollecting(stateOf(dataSet)))
        return;
    // The window of the data set is brought forward before the files are added. Without a window
    // they are added all the same.
    if (const ViewDoc view = PeluView.findViewDoc(dataSet))
        PeluView.selectWindow(PeluView.getViewDocWindow(view));
    AddReturnedFormsToDataSet(dataSet, copyPaths(fileSystem, files, count));
}

void WfProcDocCommand(
    PDDoc dataSet, FileSystem fileSystem, const Path* responses, std::int32_t count)
{
    DocFormState* state = stateOf(dataSet);
    // A view is required because the refusal below is shown on it. An archive isn't archived
    // again.
    if (!state || !state->getViewDoc())
        return;
    if (state->getWorkflowState() == WorkflowState::archive)
        ShowAlertByCode(state->getViewDoc(), IDS_SHAREDWF_OPERATION_NOT_ALLOWED);
    else
        StartArchiveResponses(*state, copyPaths(fileSystem, responses, count));
}

// Whether its workflow has a server and goes on.
bool isServerActive(const DocFormState& dataSet)
{
    if (dataSet.getWorkflowType() == WorkflowType::email)
        return false;
    // A workflow without a record counts as inactive, but a record without a "state" entry counts
    // as active.
    const CAS::Cab record
        = GetWorkflowStore().findWorkflowRecord(dataSet.getWorkflowText("workflowId"));
    return record.handle() && record.getInt("state", CWorkflowInfo::active) != CWorkflowInfo::ended;
}

void WfProcConnectWorkflow(PDDoc dataSet)
{
    DocFormState* state = stateOf(dataSet);
    const ViewDoc view = state ? state->getViewDoc() : nullptr;
    if (!view)
        return;
    // The order matters: an archive whose server is still active is refreshed and not refused. The
    // alerts about archives and email come next, and only what remains is offered a connection.
    // The last alert appears if that offer returns false.
    if (isServerActive(*state))
        RefreshWorkflow(state->getWorkflowText("workflowId"));
    else if (state->getWorkflowState() == WorkflowState::archive)
        ShowAlertByCode(view, IDS_SHAREDWF_OPERATION_NOT_ALLOWED);
    else if (state->getWorkflowType() == WorkflowType::email)
        ShowAlertByCode(view, IDS_SHAREDWF_EMAIL_WF_NO_AUTO_UPDATE);
    else if (!OfferToConnect(*state, true))
        ShowAlertByCode(view, IDS_SHAREDWF_WF_NOT_CONNECTED);
}

void WfProcShowInTracker(PDDoc document)
{
    if (const DocFormState* state = stateOf(document))
        OpenTracker(state->getWorkflowText("workflowId"));
}

void WfProcIdle() { }

bool WfProcCanDoExtraCommand()
{
    return false;
}

// What is printed is only the list of responses, which few people want.
bool ConfirmPrintDataCollection(PDDoc dataSet, CAS::Cab answer)
{
    constexpr const char* key = "printDataCollection";
    std::int32_t choice = PeluView.getAlertChoice(key);
    // Zero means that no answer has been remembered, so the person is asked.
    if (!choice) {
        bool isRemembered = false;
        choice = AskWithTwoButtonsByCode(PeluView.findViewDoc(dataSet),
            IDS_SHAREDWF_PRINT_RESPONSES_WARNING, IDS_CONTINUE_BUTTON, IDS_CANCEL_BUTTON,
            warningIcon, &isRemembered, IDS_DONT_SHOW_AGAIN);
        // Either button can be remembered. After a remembered Cancel, later calls refuse to print
        // without asking again.
        if (isRemembered)
            PeluView.setAlertChoice(key, choice);
    }
    // Choice 1 is the first button, Continue. The permission goes into the cabinet, while the true
    // returned below only says that the question was answered.
    answer.putBool("return", choice == 1);
    return true;
}

bool WfProcQuery(PDDoc document, std::int32_t question, HostCab answer)
{
    constexpr std::int32_t isWorkflowActive = 1, mayPrintDataSet = 2, whatIsShown = 3,
                           isCopyUpToDate = 4, mayReplaceFile = 5;
    // These two questions are about a file and come first because they need no state from stateOf.
    // The path is read from "file", and the verdict goes into the same cabinet under "return".
    if (answer && (question == isCopyUpToDate || question == mayReplaceFile)) {
        CAS::Cab file = CAS::Cab::borrow(answer);
        CAS::Path path;
        path.fromText(file.getText("file").handle(), CAS::PathSyntax::platform);
        file.putBool("return",
            question == mayReplaceFile ? MayReplaceAnswers(document, path)
                                       : TakeOverIntoCopy(document, path));
        return true;
    }
    if (document && answer && question == mayPrintDataSet)
        return ConfirmPrintDataCollection(document, CAS::Cab::borrow(answer));
    if (document && answer && question == whatIsShown) {
        CAS::Cab cell = CAS::Cab::borrow(answer);
        const Atom column = Core.atomFromString(cell.getText("column").utf8().c_str());
        // Without a text to show, "return" isn't written and the question counts as unanswered.
        const std::optional<CAS::Text> shown = ShowCell(document, column, cell.getText("value"));
        if (shown)
            cell.putText("return", *shown);
        return shown.has_value();
    }
    // Only the question whether a workflow is active is left from here on; any other number is
    // turned down.
    const DocFormState* state = stateOf(document);
    if (!state || !answer || question != isWorkflowActive)
        return false;
    const CWorkflowInfo* workflow
        = GetWorkflowStore().getWorkflowInfo(state->getWorkflowText("workflowId"));
    if (workflow && workflow->isOnlineServiceWorkflow())
        return false;
    // A workflow unknown to the store counts as active, unlike in isServerActive, where a missing
    // record means inactive. Online service workflows have already been left unanswered above.
    CAS::Cab::borrow(answer).putBool(
        "return", !workflow || workflow->getState() == CWorkflowInfo::active);
    return true;
}

}

void OfferWorkflowProcedures()
{
    // Static, so that the address given to the host stays valid after this function returns.
    static const WorkflowProcs procs{
        .isCollectingDoc = hostCallback<WfProcIsCollectingDoc>(),
        .addReturnedForms = hostCallback<WfProcAddReturnedForms>(),
        .exportResponses = hostCallback<WfProcResponseData>(),
        .addFiles = hostCallback<WfProcAddFiles>(),
        .archiveResponses = hostCallback<WfProcDocCommand>(),
        .connectWorkflow = hostCallback<WfProcConnectWorkflow>(),
        .showInTracker = hostCallback<WfProcShowInTracker>(),
        .idle = hostCallback<WfProcIdle>(),
        .canDoExtraCommand = hostCallback<WfProcCanDoExtraCommand>(),
        .query = hostCallback<WfProcQuery>(),
    };
    setWorkflowProviderProcs(&procs);
    // Replacements of files elsewhere are checked too, with no document to name. Raising an error
    // instead of returning a value keeps the replacement from going on.
    CAS::Replacement::guard = [](const CAS::Path& target) {
        if (!MayReplaceAnswers(nullptr, target))
            raiseHostError(errFileHasAnswers);
    };
}
