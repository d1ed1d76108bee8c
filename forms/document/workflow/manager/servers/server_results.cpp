#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/messages.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/workflow_names.h"
#include "system/network.h"

#include <charconv>

// What the viewer's synchronisation has found on servers, written into the records and told.

namespace {

constexpr const char* lastError = "serverError";
constexpr const char* errorCount = "numServerErrors";

bool isGood(std::int32_t status)
{
    return status >= 200 && status < 300;
}

bool isFailure(std::int32_t status)
{
    return status >= 400 && status < 600;
}

void countError(CAS::Cab& record, const CAS::Text& text)
{
    record.putText(lastError, text);
    record.putInt(errorCount, record.getInt(errorCount, 0) + 1);
}

bool clearErrors(CAS::Cab& record)
{
    const bool hadErrors = record.hasKey(errorCount);
    record.removeKey(lastError);
    record.removeKey(errorCount);
    return hadErrors;
}

DocFormState* openDataSet(const CAS::Text& workflowId)
{
    return GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
}

// Notes in the record how the server has answered. False when it says nothing new.
bool recordStatus(const CAS::Text& workflowId, std::int32_t status)
{
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return false;
        if (isFailure(status))
            countError(record, HTTPStatusText(status));
        else if (!(isGood(status) || status == trackerAccessFailed) || !clearErrors(record))
            return false;
        record.putText("lastUpdateDate", CurrentDateText());
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
    return true;
}

constexpr std::int32_t soon = 180;

// Once for each reason, as long as it lasts: the data set is refreshed time and again.
void tellOfMissing(std::int32_t status, DocFormState* dataSet, CAsyncWFStore& store)
{
    constexpr std::int32_t notReached = 504;
    const CAS::Text reason = HTTPStatusText(status == trackerNoConnection ? notReached : status);
    if (!dataSet || reason.isEmpty() || !store.toldReasons.insert(reason.utf8()).second)
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/Missing");
    message.append(CAS::Text::fromChar(' '));
    message.append(reason);
    ShowAlertWithType(dataSet->getViewDoc(), message, true);
}

void onFolderCompletion(
    const TrackerNodeInfo& info, const CAS::Text& workflowId, CAsyncWFStore& store)
{
    DocFormState* dataSet = openDataSet(workflowId);
    const bool isNothingNew = store.onFolderCompleted(info.childCount);
    if (recordStatus(workflowId, info.status) && isFailure(info.status) && dataSet)
        dataSet->messageBar.showNotice(HTTPStatusText(info.status));
    else if (isNothingNew && dataSet)
        dataSet->messageBar.showNotice(MakeUIStringText(IDS_SHAREDWF_UPDATE_NO_NEW_DATA));
    if (isGood(info.status))
        store.toldReasons.clear();
    else
        tellOfMissing(info.status, dataSet, store);
    RefreshInitiatedCounts();
    // An earlier run may have left some that aren't in the data set yet.
    if (dataSet && !store.isRefreshing())
        ScheduleDataSetUpdate(*dataSet, soon);
}

void onFolderChildCompletion(
    const TrackerNodeInfo& info, const CAS::Text& workflowId, CAsyncWFStore& store)
{
    if (store.forgetDeleted(info.node))
        return;
    const bool isNew = store.isNewChild(info.node);
    if (info.status == 404)
        SOAP.removeTrackerNode(store.folderNode(), info.node);
    recordStatus(workflowId, info.status);
    DocFormState* dataSet = openDataSet(workflowId);
    if (!isGood(info.status) && info.status != 404) // that one is gone
        tellOfMissing(info.status, dataSet, store);
    if (!store.isRefreshing() && dataSet)
        ScheduleDataSetUpdate(*dataSet, soon);
    else if (store.isRefreshing() && isNew && store.countArrival() && dataSet)
        ScheduleDataSetUpdate(*dataSet, 0);
}

// Another person's description of his workflow

CAS::Cab readCopy(TrackerNode node)
{
    const CAS::Path path = CAS::Path::own(
        PeluSupport.createPath(nullptr, "ResourceID"_atom, &node, nullptr), nullptr);
    CAS::Cab cabinet;
    tryHost([&] {
        CAS::File file;
        file.open(path, fileOpenRead);
        const ByteStream stream = file.openReadStream();
        tryHost([&] { cabinet = CAS::Cab::own(ASExtra.readCabFromStream(stream)); });
        PeluSupport.closeStream(stream);
    });
    return cabinet;
}

// Of what a server says, only the texts and numbers that describe the workflow. The places are
// those where its description was found.
CAS::Cab describeWorkflow(
    const CAS::Cab& published, const DocFormState& dataSet, const std::string& infoURL)
{
    CAS::Cab settings = CAS::Cab::create();
    for (const char* key : {"driver", "initiatorName", "initiatorEmail", "formFileName"})
        settings.putText(key, published.getText(key));
    settings.putInt("distributionMethod", published.getInt("distributionMethod", 0));
    settings.putBool("allowAnonymous", published.getBool("allowAnonymous", false));
    settings.putText("workflowId", dataSet.getWorkflowText("workflowId"));
    CAS::Text workspace = CAS::Text::fromUTF8(infoURL.substr(0, infoURL.rfind("WorkflowInfo/")));
    settings.putText("workspaceURL", workspace);
    settings.putText("formFilePath", MakeFormLink(settings, settings.getText("formFileName")));
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(dataSet.getPDDoc()));
    settings.putText("dataSetPath", MakeRecordPath(file));
    return settings;
}

void failToConnect(const CAS::Text& reason)
{
    ShowAlertText(nullptr, MakeMessageWith(IDS_SHAREDWF_CONNECT_GUEST_WF_FAIL, reason));
}

void onWorkflowInfoDownloaded(const TrackerNodeInfo& info, const CAS::Text& workflowId)
{
    WorkflowStore& workflows = GetWorkflowStore();
    DocFormState* dataSet = openDataSet(workflowId);
    if (!dataSet || workflows.getWorkflowInfo(workflowId))
        return;
    if (isFailure(info.status) || info.status == trackerAccessFailed)
        return failToConnect(HTTPStatusText(info.status));
    const CAS::Cab published = isGood(info.status) ? readCopy(info.node) : CAS::Cab{};
    if (!published.handle())
        return failToConnect(MakeUIStringText(IDS_SHAREDWF_CGWF_FAIL_READ_RES));
    const HostMemory<char> address{SOAP.getTrackerNodeUri(info.node)};
    const CAS::Cab settings = describeWorkflow(published, *dataSet, address.get());
    const auto store = std::make_shared<CAsyncWFStore>(settings);
    if (!store->openResponsesFolder())
        return failToConnect(MakeUIStringText(IDS_SHAREDWF_CGWF_FAIL_SYNC_RES));
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.createInitiatedWorkflow(settings);
        if (const CAS::Text sent = published.getText("sentDate"); ParseRecordDate(sent))
            record.putText("sentDate", sent);
        CountResponsesOfDataSet(dataSet->getPDDoc(), record);
        workflows.commitStore();
    }
    GetServerStores().connected[workflowId.utf8()] = store;
    ShowNoteText(dataSet->getViewDoc(), MakeUIStringText(IDS_SHAREDWF_CONNECT_GUEST_WF_DONE));
    RefreshDataSet(*dataSet, false);
}

// Submissions

void setHistoryStatus(CAS::Cab& record, TrackerNode file, std::int32_t status)
{
    CAS::Cab history = record.getCab("submitHistory");
    const auto key = static_cast<std::int32_t>(file);
    if (!history.handle() || history.getText(key).isEmpty())
        return;
    HeaderCab entry{";"};
    entry.parse(history.getText(key).utf8());
    entry.entries().putText("status", CAS::Text::fromInt(status));
    CAS::Text text = CAS::Text::fromUTF8(entry.serialize());
    history.putText(key, text);
}

void tellInForm(DocFormState* form, UIStringId message)
{
    if (form)
        form->messageBar.showNotice(MakeUIStringText(message));
}

// Finds whom the answer concerns.
void OnSoapCompletion(std::int32_t, const TrackerNodeInfo* info, void*)
{
    const ServerStores stores = GetServerStores(); // they stay meanwhile
    CAS::Text id;
    for (const auto& [key, store] : stores.connected) {
        id.setFromUTF8(key);
        if (info->node == store->folderNode())
            return onFolderCompletion(*info, id, *store);
        if (store->isCompletionForStore(*info))
            return onFolderChildCompletion(*info, id, *store);
        if (info->node == store->infoNode()) {
            GetServerStores().connected.erase(key);
            return onWorkflowInfoDownloaded(*info, id);
        }
    }
    for (const auto& [key, store] : stores.queued) {
        id.setFromUTF8(key);
        if (!store->isCompletionForStore(*info))
            continue;
        if (OnSubmissionStatus(*info, id)) {
            store->close();
            std::erase_if(
                GetServerStores().queued, [&](const auto& entry) { return entry.second == store; });
        }
        return;
    }
}

}

std::vector<TrackerNode> ListQueuedSubmissions(const CAS::Cab& record)
{
    std::vector<TrackerNode> files;
    const CAS::Cab history = record.getCab("submitHistory");
    for (const std::string& key : CollectCabKeys(history.handle())) {
        HeaderCab entry{";"};
        entry.parse(history.getText(key).utf8());
        TrackerNode file = noTrackerNode;
        const char* end = key.data() + key.size();
        if (entry.entries().getText("status").toInt() == CWorkflowInfo::CSubmissionInfo::queued
            && std::from_chars(key.data(), end, file).ptr == end)
            files.push_back(file);
    }
    return files;
}

bool OnSubmissionStatus(const TrackerNodeInfo& info, const CAS::Text& recipientId)
{
    using Submission = CWorkflowInfo::CSubmissionInfo;
    WorkflowStore& workflows = GetWorkflowStore();
    DocFormState* form = GetOpenDocuments().findOpenDocState(
        GetPlainWorkflowId(recipientId), WorkflowState::distributedForm);
    if (info.status == trackerNoAnswerYet)
        return false;
    if (info.status == trackerNoConnection) {
        tellInForm(form,
            os::hasNetwork() ? IDS_SHAREDWF_CANNOT_CONNECT : IDS_SHAREDWF_NETWORK_DISCONNECTED);
        return false;
    }
    const bool hasEnded = info.status == 400 || info.status == 404 || info.status == 410;
    CAS::Text problem;
    if (hasEnded) {
        const CAS::Text initiator = form ? form->getWorkflowText("initiator") : CAS::Text{};
        CAS::Text name;
        if (!initiator.isEmpty())
            name.setFromUTF8(" (" + initiator.utf8() + ")");
        problem = MakeMessageWith(IDS_ERROR_WORKFLOW_ENDED, name);
    } else if (!isGood(info.status)) {
        problem = HTTPStatusText(info.status);
    }
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(recipientId);
        if (record.handle()) {
            if (isGood(info.status))
                clearErrors(record);
            else
                countError(record, problem);
            setHistoryStatus(record, info.node,
                isGood(info.status) ? Submission::accepted : Submission::refused);
            if (const auto others = ListQueuedSubmissions(record); !others.empty())
                record.putInt("submissionQueued", static_cast<std::int32_t>(others.front()));
            else
                record.removeKey("submissionQueued");
            record.putText("lastUpdateDate", CurrentDateText());
            workflows.commitStore();
        }
    }
    workflows.notifyListeners(WorkflowEvent::changed, &recipientId);
    if (isGood(info.status)) {
        tellInForm(form, IDS_SHAREDWF_DATA_SUCCESSFULLY_SENT);
    } else if (hasEnded) {
        tellInForm(form, IDS_SHAREDWF_SUBMISSION_CANCELLED);
        ShowAlertWithType(nullptr, problem, true);
    } else {
        CAS::Text message = MakeUIStringText(IDS_ERROR_SUBMIT_ERROR);
        message.append(CAS::Text::fromChar(' '));
        message.append(problem);
        ShowAlertWithType(form ? form->getViewDoc() : nullptr, message, true);
    }
    return true;
}

void RefreshInitiatedCounts()
{
    if (!SOAP)
        return;
    WorkflowStore& workflows = GetWorkflowStore();
    bool hasChanged = false;
    const auto set = [&](CAS::Cab& record, const char* key, std::int32_t value) {
        if (record.getInt(key, 0) == value)
            return;
        record.putInt(key, value);
        hasChanged = true;
    };
    const auto forEach = [&](HostCab feed, auto&& work) {
        const CAS::Cab entries = CAS::Cab::own(feed);
        for (const std::string& key : CollectCabKeys(feed)) {
            const std::string url = entries.getCab(key).getText("URL").utf8();
            CAS::Text id = CAS::Text::fromUTF8(url.substr(url.rfind('/') + 1));
            if (CAS::Cab record = workflows.findWorkflowRecord(id); record.handle())
                work(entries.getCab(key), record);
        }
    };
    {
        const WorkflowStoreLock lock;
        forEach(SOAP.getFeedEntries(WorkflowGroup::initiated),
            [&](const CAS::Cab& entry, CAS::Cab& record) {
                const std::int32_t now = entry.getInt("NewChildren", 0);
                const std::int32_t before = record.getInt("numNewResponses", 0);
                set(record, "numResponses", record.getInt("numResponses", 0) + now - before);
                set(record, "numNewResponses", now);
            });
        forEach(SOAP.getFeedErrors(WorkflowGroup::initiated),
            [&](const CAS::Cab& entry, CAS::Cab& record) {
                set(record, errorCount, entry.getInt("Error", 0));
            });
        if (hasChanged)
            workflows.commitStore();
    }
    if (hasChanged)
        workflows.notifyListeners(WorkflowEvent::changed, nullptr);
}

void ListenToServers()
{
    static bool isListening = false;
    if (SOAP && !std::exchange(isListening, true))
        SOAP.registerCallback(hostCallback<OnSoapCompletion>(), nullptr);
}
