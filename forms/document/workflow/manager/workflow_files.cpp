#include "forms/document/workflow/manager/workflow_actions.h"

#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/manager/servers/submission_history.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/screen/file_dialogs.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/web_link.h"

#include <strings.h>

// The files of workflows, which people move about. While somebody looks for one, the store is not
// locked, so that records are looked up again afterwards.

namespace {

constexpr const char* formKey = "formFilePath";
constexpr const char* dataSetKey = "dataSetPath";

CAS::Text withPath(UIStringId message, const CAS::Path& path)
{
    CAS::Text text = MakeUIStringText(message);
    text.replaceCString("%1", NameInMessage(GetPathDisplayText(path)));
    return text;
}

void storePath(const CAS::Text& workflowId, const char* key, const CAS::Path& path)
{
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        record.putText(key, MakeRecordPath(path));
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
}

PDDoc openFile(const CAS::Path& path)
{
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    return PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true);
}

// Whether the file is the workflow's form. The caller closes what he gets in `opened`, which may be
// null.
bool verifyFormFile(const CAS::Path& path, const CAS::Text& workflowId, PDDoc* opened)
{
    PDDoc document = nullptr;
    if (const std::int32_t error = tryHost([&] { document = openFile(path); }); !document) {
        ShowErrorAlert(nullptr, withPath(IDS_ERROR_FAILED_OPEN_FORM, path), error);
        return false;
    }
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    const bool belongs = state && !workflowId.isEmpty()
        && state->getWorkflowText("workflowId").compare(GetPlainWorkflowId(workflowId)) == 0;
    if (belongs && opened) {
        *opened = document;
        return true;
    }
    tryHost([&] { PDModel.closeDoc(document); });
    if (!belongs) {
        CAS::Text alert = MakeUIStringText(IDS_ERROR_FILE_NOT_IN_WORKFLOW);
        alert.replaceCString("%1",
            NameInMessage(
                GetWorkflowStore().findWorkflowRecord(workflowId).getText("formFileName")));
        ShowAlertText(nullptr, alert);
    }
    return belongs;
}

// False when the person gives up. For the document see verifyFormFile.
bool locateForm(const CAS::Text& workflowId, CAS::Path& path, PDDoc* opened)
{
    do {
        const std::vector<CAS::Path> chosen
            = ChoosePDFFilesToOpen(path, false, MakeUIStringText(IDS_SHAREDWF_LOCATE_FORM), {});
        if (chosen.empty())
            return false;
        path = chosen.front();
    } while (!verifyFormFile(path, workflowId, opened));
    storePath(workflowId, formKey, path);
    return true;
}

bool bringToFront(const CAS::Text& workflowId, std::uint32_t state)
{
    const DocFormState* document = GetOpenDocuments().findOpenDocState(workflowId, state);
    if (document)
        PeluView.selectWindow(PeluView.getViewDocWindow(document->getViewDoc()));
    return document;
}

}

bool OpenWorkflowForm(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    const CAS::Text stored = record.getText(formKey);
    if (const std::string address = stored.utf8(); address.find("://") != address.npos) {
        const WebLinkParams params{.frame = "_blank"};
        WebLink.openURLWithParams(nullptr, address.c_str(), 0, &params);
        return true;
    }
    CAS::Path path = ParseRecordPath(stored);
    if (path.hasPath() && path.isFile())
        return PeluView.openDocFromFile(path.handle(), path.fileSystem(), nullptr);
    if (bringToFront(workflowId, WorkflowState::distributedForm))
        return true;
    PDDoc form = nullptr;
    if (AskWithTwoButtonsByCode(nullptr, IDS_ERROR_CANNOT_FIND_FORM_FILE, IDS_OK_BUTTON,
            IDS_CANCEL_BUTTON, questionIcon)
            != 1
        || !locateForm(workflowId, path, &form))
        return false;
    return PeluView.openDocWindow(form, nullptr);
}

OpenResult OpenWorkflowDataSet(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return OpenResult::failed;
    CAS::Path path = ParseRecordPath(record.getText(dataSetKey));
    if (!path.hasPath()) {
        ShowAlertByCode(nullptr, IDS_ERROR_FORM_PATH_NOT_AVAIL);
        return OpenResult::failed;
    }
    while (!path.isFile()) {
        if (AskWithTwoButtons(nullptr, withPath(IDS_ERROR_DATASET_NOT_FOUND, path),
                IDS_SHAREDWF_LOCATE_FILE, IDS_CANCEL_BUTTON, questionIcon)
            != 1)
            return OpenResult::cancelled;
        const std::vector<CAS::Path> chosen = ChoosePDFFilesToOpen(path, false,
            MakeUIStringText(IDS_SHAREDWF_LOCATE_DATASET), MakeUIStringText(IDS_CREATE_FORM_OPEN));
        if (chosen.empty())
            return OpenResult::cancelled;
        path = chosen.front();
        storePath(workflowId, dataSetKey, path);
    }
    return PeluView.openDocFromFile(path.handle(), path.fileSystem(), nullptr) ? OpenResult::opened
                                                                               : OpenResult::failed;
}

bool MoveWorkflowDataSet(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Path old
        = record.handle() ? ParseRecordPath(record.getText(dataSetKey)) : CAS::Path{};
    CAS::Path path = old;
    if (!old.hasPath()
        || !ChoosePDFFileToSave(path, MakeUIStringText(IDS_SHAREDWF_CHOOSE_NEW_RESPONSES_LOC), {}))
        return false;
    const DocFormState* shown
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    // The person may have moved the file himself, and says where it is now.
    if (!shown && !old.isFile() && path.isFile()) {
        const bool belongs = verifyFormFile(path, workflowId, nullptr);
        if (belongs)
            storePath(workflowId, dataSetKey, path);
        return belongs;
    }
    PDDoc document = shown ? shown->getPDDoc() : nullptr;
    const std::int32_t error = tryHost([&] {
        if (!shown)
            document = openFile(old);
        if (!MayReplaceAnswers(document, path))
            raiseHostError(errFileExists);
        // What others have added meanwhile moves, too.
        const DataSetLock lock{document};
        CatchUpWithFile(document);
        PDModel.saveDoc(document, writeAnew, path.handle(), path.fileSystem());
    });
    if (!shown && document)
        tryHost([&] { PDModel.closeDoc(document); });
    if (error)
        ShowHostErrorAlert(error);
    else
        storePath(workflowId, dataSetKey, path);
    return !error;
}

bool ConfirmWorkflowDeletion(const CAS::Text& workflowId, std::int32_t question)
{
    const CWorkflowInfo* info = GetWorkflowStore().getWorkflowInfo(workflowId);
    if (!info)
        return false;
    const bool isOwn = info->getUserRole() == CWorkflowInfo::initiated;
    std::string name = (isOwn ? info->getDataSetName() : info->getFormFileName()).utf8();
    constexpr std::string_view extension = ".pdf";
    if (name.size() > extension.size()
        && !strcasecmp(name.c_str() + name.size() - extension.size(), extension.data()))
        name.resize(name.size() - extension.size());
    CAS::Text text = MakeUIStringText(question);
    text.replaceCString("%formname%", NameInMessage(CAS::Text::fromUTF8(name)));
    if (!isOwn && HasUnsentAnswers(GetWorkflowStore().findWorkflowRecord(workflowId))) {
        text.append(CAS::Text::fromChar(' '));
        text.append(MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/KeptWithoutForm"));
    }
    return AskYesNo(nullptr, text, true) == 1;
}

bool ShowRespondentData(const CAS::Text& workflowId, const CAS::Text& email)
{
    if (!bringToFront(workflowId, WorkflowState::dataSet)
        && OpenWorkflowDataSet(workflowId) != OpenResult::opened)
        return false;
    const DocFormState* dataSet
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Cab responses = record.handle() ? record.getCab("responses") : CAS::Cab{};
    if (!dataSet || !responses.handle())
        return false;
    const CAS::Cab response = responses.getCab(RespondentKey(email));
    if (response.handle()) {
        const std::string name
            = response.getText("dataKey").getBytesCopy(CAS::TextFormat::markedUTF16);
        HostNameRecord entry;
        entry.bytes = name.data();
        entry.length = static_cast<std::uint32_t>(name.size());
        PeluViewUserInterface.showDataSetEntry(dataSet->getViewDoc(), entry);
    }
    return true;
}

bool InviteRecipients(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    CAS::Cab invitation{record};
    const auto invitees = [&] { return invitation.getText("invitees"); };
    if (SOAP.runDistributionDialog(invitation.handle()) != 1 || invitees().isEmpty())
        return true;
    CAS::Path form = ParseRecordPath(invitation.getText(formKey));
    if (!form.hasPath()) {
        ShowAlertByCode(nullptr, IDS_ERROR_WORKFLOW_INFO_CORRUPTED);
        return false;
    }
    constexpr std::int32_t asAttachment = 1;
    if (invitation.getInt("distributionMethod", 0) == asAttachment && !form.isFile()
        && (AskWithTwoButtons(nullptr, withPath(IDS_ERROR_DIST_FILE_NOT_FOUND, form), IDS_OK_BUTTON,
                IDS_CANCEL_BUTTON, questionIcon)
                != 1
            || !locateForm(workflowId, form, nullptr)))
        return true;
    if (SendInvitation(invitation, form) == InvitationResult::failed)
        return false;
    GetWorkflowStore().addInvitees(workflowId, invitees());
    return true;
}
