/*
 * Brings the answers that the viewer's tracker gives about nodes on servers into the workflow
 * records, the open documents and the messages to the person. A callback, registered once, looks
 * for the store to which the node belongs, first among the connected ones, then among the queued
 * ones, and hands the answer to the code for a folder, a file in it, a published description or a
 * submission. Records change under a WorkflowStoreLock, and listeners hear of it after the lock
 * has gone. Answers about a folder or its files can end in a scheduled update of the open data
 * set.
 */
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/servers/submission_history.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/messages.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"
#include "system/network.h"

// What the viewer's synchronisation has found on servers, written into the records and told.

namespace {

using Submission = CWorkflowInfo::CSubmissionInfo;

constexpr const char* lastError = "serverError";
constexpr const char* errorCount = "numServerErrors";

bool isGood(std::int32_t status)
{
    return status >= 200 && status < 300;
}

// A status such as 302 is neither good nor a failure, so whoever tests for only one of them puts
// it with the rest. recordStatus leaves the record as it is then.
bool isFailure(std::int32_t status)
{
    return status >= 400 && status < 600;
}

// The caller holds the lock and commits.
void countError(CAS::Cab& record, const CAS::Text& text)
{
    record.putText(lastError, text);
    record.putInt(errorCount, record.getInt(errorCount, 0) + 1);
}

// Tells whether there was anything to clear, so that recordStatus needn't commit or notify after
// each good answer.
bool clearErrors(CAS::Cab& record)
{
    const bool hadErrors = record.hasKey(errorCount);
    record.removeKey(lastError);
    record.removeKey(errorCount);
    return hadErrors;
}

// Null while the data set isn't open; the callers have to check for that.
DocFormState* openDataSet(const CAS::Text& workflowId)
{
    return GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
}

// Notes in the record how the server has answered. False when it says nothing new.
bool recordStatus(const CAS::Text& workflowId, std::int32_t status)
{
    WorkflowStore& workflows = GetWorkflowStore();
    // A full disk on this side says nothing about the server, so the record stays as it is.
    if (status == ownDiskIsFull)
        return false;
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return false;
        // 503 stores its text and raises the count. A later 200 removes both, and the next 200
        // finds no errors and returns false without a commit. trackerAccessFailed clears errors
        // just as a good status does.
        if (isFailure(status))
            countError(record, HTTPStatusText(status));
        else if (!(isGood(status) || status == trackerAccessFailed) || !clearErrors(record))
            return false;
        record.putText("lastUpdateDate", CurrentDateText());
        workflows.commitStore();
    }
    // Outside the block above, so that listeners run when the lock has been released.
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
    return true;
}

// For ScheduleDataSetUpdate when more files may follow; after the last awaited one it gets 0
// instead.
constexpr std::int32_t soon = 180;

// Once for each reason, as long as it lasts: the data set is refreshed time and again.
void tellProblem(const char* problem, std::int32_t status, DocFormState* dataSet,
    CAsyncWFStore& store, bool isFailure)
{
    constexpr std::int32_t notReached = 504;
    const CAS::Text reason = HTTPStatusText(status == trackerNoConnection ? notReached : status);
    // The insertion comes last, since a reason mustn't count as told while no data set is open to
    // show it. Problem and reason make up the key together, so the same status is told once for
    // "Missing" and once for "NotDeleted".
    if (!dataSet || reason.isEmpty() || !store.toldReasons.insert(problem + reason.utf8()).second)
        return;
    CAS::Text message = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ServerStatus/"} + problem);
    message.append(CAS::Text::fromChar(' '));
    message.append(reason);
    // Here isFailure is the parameter, which hides the function of that name: it chooses between
    // an alert and a mere note.
    if (isFailure)
        ShowAlertWithType(dataSet->getViewDoc(), message, true);
    else
        ShowNoteText(dataSet->getViewDoc(), message);
}

// Puts the names in place of %1 in the text for the problem, and shows nothing when there are
// none.
void nameFiles(const char* problem, const std::vector<CAS::Text>& files, DocFormState& dataSet)
{
    if (files.empty())
        return;
    constexpr std::size_t mostNamed = 10;
    CAS::Text message = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ServerStatus/"} + problem);
    message.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(files.size(), mostNamed,
            [&](std::size_t i) { return NameInMessage(files[i]).utf8(); })));
    ShowAlertWithType(dataSet.getViewDoc(), message, true);
}

void tellOfStrayFiles(DocFormState& dataSet, CAsyncWFStore& store)
{
    CAsyncWFStore::StrayFiles files;
    // The result is assigned only when the search succeeds; otherwise the lists stay empty and
    // nothing is told.
    tryHost([&] { files = store.findStrayFiles(); });
    nameFiles("Misplaced", files.inFolders, dataSet);
    nameFiles("Refused", files.refused, dataSet);
    if (files.areTooMany)
        ShowAlertWithType(dataSet.getViewDoc(),
            MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/TooManyFolders"), true);
}

void onFolderCompletion(
    const TrackerNodeInfo& info, const CAS::Text& workflowId, CAsyncWFStore& store)
{
    DocFormState* dataSet = openDataSet(workflowId);
    // Called even when no data set is open, since the store needs the count of children for its
    // refresh, and before isRefreshing is asked below.
    const bool isNothingNew = store.onFolderCompleted(info.childCount);
    // recordStatus stands first so that it runs for each answer, with or without an open data set.
    // The notice of a failure takes precedence over the one that nothing is new.
    if (recordStatus(workflowId, info.status) && isFailure(info.status) && dataSet)
        dataSet->messageBar.showNotice(HTTPStatusText(info.status));
    else if (isNothingNew && dataSet)
        dataSet->messageBar.showNotice(MakeUIStringText(IDS_SHAREDWF_UPDATE_NO_NEW_DATA));
    // Once the folder has answered well, a reason that comes back later is news again and will be
    // told again.
    if (isGood(info.status))
        store.toldReasons.clear();
    else
        TellOfMissing(info.status, dataSet, store);
    if (isGood(info.status) && dataSet)
        tellOfStrayFiles(*dataSet, store);
    RefreshInitiatedCounts();
    // An earlier run may have left some that aren't in the data set yet.
    if (dataSet && !store.isRefreshing())
        ScheduleDataSetUpdate(*dataSet, soon);
}

void onFolderChildCompletion(
    const TrackerNodeInfo& info, const CAS::Text& workflowId, CAsyncWFStore& store)
{
    DocFormState* dataSet = openDataSet(workflowId);
    // Neither fetched nor gone, as with 403 or 500. After a deletion 404 is as good as success, so
    // it doesn't count here.
    const bool isThere = !isGood(info.status) && info.status != 404;
    // Must come before forgetDeleted: a file whose deletion has failed has to remain among the
    // deleted ones, or it would be taken for a response.
    if (isThere && store.isToBeDeleted(info.node, dataSet ? dataSet->getPDDoc() : nullptr))
        return tellProblem("NotDeleted", info.status, dataSet, store, false);
    // The deletion is done, so neither the record nor the data set has anything to learn from it.
    if (store.forgetDeleted(info.node))
        return;
    if (info.status == 404)
        SOAP.removeTrackerNode(store.folderNode(), info.node);
    recordStatus(workflowId, info.status);
    // Refused files are left out here because they are named one by one below.
    if (isThere && !isFileRefused(info.status))
        TellOfMissing(info.status, dataSet, store);
    if (dataSet)
        nameFiles("Unreadable", store.findUnreadableFiles(dataSet->getPDDoc()), *dataSet);
    // Outside a refresh each file schedules an update of its own. During one, with three files
    // awaited, the first two schedule nothing and the third does so at once. countArrival stands
    // before the test for the data set so that files are counted even while that is closed.
    if (!store.isRefreshing() && dataSet)
        ScheduleDataSetUpdate(*dataSet, soon);
    else if (store.isRefreshing() && store.countArrival(info.node) && dataSet)
        ScheduleDataSetUpdate(*dataSet, 0);
}

// Another person's description of his workflow

CAS::Cab readCopy(TrackerNode node)
{
    // Path::own takes over the path that the viewer has created for the node's copy.
    const CAS::Path path = CAS::Path::own(
        PeluSupport.createPath(nullptr, "ResourceID"_atom, &node, nullptr), nullptr);
    // Stays without a handle if opening or reading fails, which the caller checks.
    CAS::Cab cabinet;
    tryHost([&] {
        CAS::File file;
        file.open(path, fileOpenRead);
        const ByteStream stream = file.openReadStream();
        // Has its own tryHost so that the stream is closed even when its content can't be read as
        // a cabinet.
        tryHost([&] { cabinet = CAS::Cab::own(ASExtra.readCabFromStream(stream)); });
        PeluSupport.closeStream(stream);
    });
    return cabinet;
}

constexpr std::string_view infoPlace = "WorkflowInfo/workflowInfo.xml"; // in the workflow's folder

// Everybody who has a form can put the address of its folder into a response file of his own.
// Whoever collects with that one would gather the answers to the other form, and in the end delete
// its folder.
bool isOfDataSet(const CAS::Cab& published, const CAS::Text& workflowId, std::string_view infoURL)
{
    // Both must hold: the id is that of the data set, and the description lies at its fixed place
    // inside a folder. describeWorkflow relies on the second to cut the address.
    return published.getText("workflowId").compare(workflowId) == 0
        && infoURL.ends_with("/" + std::string{infoPlace});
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
    // Taken from the data set and not from the server's copy.
    settings.putText("workflowId", dataSet.getWorkflowText("workflowId"));
    // The address must end with infoPlace, or the subtraction would go wrong.
    // "x/abc/WorkflowInfo/workflowInfo.xml" leaves "x/abc/", with its slash.
    const CAS::Text workspace
        = CAS::Text::fromUTF8(infoURL.substr(0, infoURL.size() - infoPlace.size()));
    settings.putText("workspaceURL", workspace);
    // Needs formFileName from the loop above, and is given settings that already hold the
    // workspace.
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
    // The data set may have been closed during the download, or the workflow may have got its
    // record in the meantime; then there is nothing left to connect.
    if (!dataSet || workflows.getWorkflowInfo(workflowId))
        return;
    if (isFailure(info.status) || info.status == trackerAccessFailed)
        return failToConnect(HTTPStatusText(info.status));
    // A status that is neither good nor a failure gives an empty cabinet, and so ends with the
    // message that the description can't be read.
    const CAS::Cab published = isGood(info.status) ? readCopy(info.node) : CAS::Cab{};
    if (!published.handle())
        return failToConnect(MakeUIStringText(IDS_SHAREDWF_CGWF_FAIL_READ_RES));
    const HostMemory<char> address{SOAP.getTrackerNodeUri(info.node)};
    if (!address || !isOfDataSet(published, workflowId, address.get()))
        return failToConnect(MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/OfOthers"));
    const CAS::Cab settings = describeWorkflow(published, *dataSet, address.get());
    const auto store = std::make_shared<CAsyncWFStore>(settings);
    // Before the record is created, so that a failure here leaves no record behind.
    if (!store->openResponsesFolder())
        return failToConnect(MakeUIStringText(IDS_SHAREDWF_CGWF_FAIL_SYNC_RES));
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.createInitiatedWorkflow(settings);
        // The date comes from the server, so it is copied only if it can be parsed.
        if (const CAS::Text sent = published.getText("sentDate"); ParseRecordDate(sent))
            record.putText("sentDate", sent);
        // Enters what the data set already holds before the new record is committed.
        CountResponsesOfDataSet(dataSet->getPDDoc(), record);
        workflows.commitStore();
    }
    // OnSoapCompletion has removed the store that fetched the description; this one takes its key,
    // and has to be there before the refresh.
    GetServerStores().connected[workflowId.utf8()] = store;
    ShowNoteText(dataSet->getViewDoc(), MakeUIStringText(IDS_SHAREDWF_CONNECT_GUEST_WF_DONE));
    RefreshDataSet(*dataSet, false);
}

// Submissions

void tellInForm(DocFormState* form, const CAS::Text& message)
{
    if (form)
        form->messageBar.showNotice(message);
}

CAS::Text textOfStatus(const char* key)
{
    return MakeUIStringTextByKey(std::string{"$$$/Dialogs/ServerStatus/"} + key);
}

// Why the answers are still here.
CAS::Text tellWaiting(std::int32_t status)
{
    constexpr std::int32_t needsLogin = 401, isFull = 507;
    // The server hasn't answered at all, so the system is asked whether there is a network, to
    // tell a missing one from a server out of reach.
    if (status == trackerNoConnection)
        return MakeUIStringText(
            os::hasNetwork() ? IDS_SHAREDWF_CANNOT_CONNECT : IDS_SHAREDWF_NETWORK_DISCONNECTED);
    return textOfStatus(status == needsLogin ? "WaitsForLogin"
            : status == isFull               ? "WaitsForRoom"
                                             : "Waits");
}

// "fair.pdf: The server did not accept your answers. ...": another document may be open by now.
CAS::Text tellRefused(const TrackerNodeInfo& info, const CAS::Cab& record)
{
    // These are read as the end of the workflow, and the message then names the initiator if the
    // record has an address for him. Other refusals show the text of their status.
    const bool hasEnded = info.status == 400 || info.status == 404 || info.status == 410;
    CAS::Text message
        = record.handle() ? NameInMessage(record.getText("formFileName")) : CAS::Text{};
    if (!message.isEmpty())
        message.append(CAS::Text::fromBytes(": "));
    if (hasEnded) {
        const CAS::Text initiator
            = record.handle() ? record.getText("initiatorEmail") : CAS::Text{};
        message.append(MakeMessageWith(IDS_ERROR_WORKFLOW_ENDED,
            initiator.isEmpty() ? CAS::Text{}
                                : CAS::Text::fromUTF8(" (" + initiator.utf8() + ")")));
    } else {
        message.append(MakeUIStringText(IDS_ERROR_SUBMIT_ERROR));
        message.append(CAS::Text::fromChar(' '));
        message.append(HTTPStatusText(info.status));
    }
    // Added only while the tracker still has an address for the node.
    if (const HostMemory<char> address{SOAP.getTrackerNodeUri(info.node)}) {
        message.append(CAS::Text::fromChar(' '));
        message.append(textOfStatus("Kept"));
    }
    return message;
}

// Finds whom the answer concerns.
void OnSoapCompletion(std::int32_t, const TrackerNodeInfo* info, void*)
{
    AttachWorkflowStores(); // an earlier run may have left it
    // A copy, because the handlers below add and remove entries of the real lists. It keeps the
    // loop valid, and its shared pointers keep each store alive until the handler returns.
    const ServerStores stores = GetServerStores(); // they stay meanwhile
    CAS::Text id;
    for (const auto& [key, store] : stores.connected) {
        id.setFromUTF8(key);
        if (info->node == store->folderNode())
            return onFolderCompletion(*info, id, *store);
        if (store->isCompletionForStore(*info))
            return onFolderChildCompletion(*info, id, *store);
        if (info->node == store->infoNode()) {
            // Before the handler, which puts a new store under the same key; erasing afterwards
            // would remove that one.
            GetServerStores().connected.erase(key);
            return onWorkflowInfoDownloaded(*info, id);
        }
    }
    for (const auto& [key, store] : stores.queued) {
        id.setFromUTF8(key);
        if (!store->isCompletionForStore(*info))
            continue;
        const Submission::Status status = OnSubmissionStatus(*info, id);
        // After a refusal the nodes stay. A queued submission keeps both its nodes and its place
        // in the list.
        if (status == Submission::accepted)
            store->close();
        if (status != Submission::queued)
            std::erase_if(
                GetServerStores().queued, [&](const auto& entry) { return entry.second == store; });
        return;
    }
}

}

void TellOfMissing(std::int32_t status, DocFormState* dataSet, CAsyncWFStore& store)
{
    tellProblem("Missing", status, dataSet, store, true);
}

Submission::Status OnSubmissionStatus(const TrackerNodeInfo& info, const CAS::Text& recipientId)
{
    // Returns before anything is written or shown, since nothing has been decided yet.
    if (info.status == trackerNoAnswerYet)
        return Submission::queued;
    // What is neither good nor worth another attempt is refused for good.
    const Submission::Status status = isGood(info.status) ? Submission::accepted
        : mayTakeLater(info.status)                       ? Submission::queued
                                                          : Submission::refused;
    WorkflowStore& workflows = GetWorkflowStore();
    CAS::Text message;
    {
        // The message is made under the lock too, because tellRefused reads the record. Without a
        // record the person still gets it.
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(recipientId);
        message = status == Submission::accepted
            ? MakeUIStringText(IDS_SHAREDWF_DATA_SUCCESSFULLY_SENT)
            : status == Submission::queued ? tellWaiting(info.status)
                                           : tellRefused(info, record);
        if (record.handle()) {
            PutSubmissionStatus(record, info.node, status);
            // Errors stay as long as another answer of this form is refused, even though this one
            // has arrived.
            if (status == Submission::accepted && !HasRefusedAnswers(record))
                clearErrors(record);
            // Without a connection no server has turned anything down, so that isn't counted as an
            // error.
            if (status != Submission::accepted && info.status != trackerNoConnection)
                countError(record, message);
            // Comes after PutSubmissionStatus, so that this file is judged by its new status. With
            // 7 and 8 waiting and 7 accepted, submissionQueued becomes 8; when 8 is accepted too,
            // the key goes.
            std::vector<TrackerNode> waiting = ListSubmissions(record);
            std::erase_if(waiting, [&](TrackerNode file) {
                return GetSubmissionStatus(record, file) != Submission::queued;
            });
            if (waiting.empty())
                record.removeKey("submissionQueued");
            else
                record.putInt("submissionQueued", static_cast<std::int32_t>(waiting.front()));
            record.putText("lastUpdateDate", CurrentDateText());
            workflows.commitStore();
        }
    }
    workflows.notifyListeners(WorkflowEvent::changed, &recipientId);
    DocFormState* form = GetOpenDocuments().findOpenDocState(
        GetPlainWorkflowId(recipientId), WorkflowState::distributedForm);
    // Success shows only in the form's message bar, and waiting adds a note. A refusal puts a
    // short notice there and the full message into an alert, which appears even when the form
    // isn't open.
    if (status != Submission::refused) {
        tellInForm(form, message);
        if (form && status == Submission::queued)
            ShowNoteText(form->getViewDoc(), message);
    } else {
        tellInForm(form, MakeUIStringText(IDS_SHAREDWF_SUBMISSION_CANCELLED));
        ShowAlertWithType(form ? form->getViewDoc() : nullptr, message, true);
    }
    return status;
}

void RefreshInitiatedCounts()
{
    if (!SOAP)
        return;
    WorkflowStore& workflows = GetWorkflowStore();
    bool hasChanged = false;
    // A missing key counts as 0, so a 0 isn't written for it. Only real changes lead to the commit
    // and the notification below.
    const auto set = [&](CAS::Cab& record, const char* key, std::int32_t value) {
        if (record.getInt(key, 0) == value)
            return;
        record.putInt(key, value);
        hasChanged = true;
    };
    const auto forEach = [&](HostCab feed, auto&& work) {
        // Takes over the feed, which has to live until the loop has ended.
        const CAS::Cab entries = CAS::Cab::own(feed);
        for (const std::string& key : CollectCabKeys(feed)) {
            const std::string url = entries.getCab(key).getText("URL").utf8();
            // The id is what follows the last slash: "x/abc" gives "abc", and a text without a
            // slash is taken whole, as npos + 1 is 0. Entries without a record are skipped.
            CAS::Text id = CAS::Text::fromUTF8(url.substr(url.rfind('/') + 1));
            if (CAS::Cab record = workflows.findWorkflowRecord(id); record.handle())
                work(entries.getCab(key), record);
        }
    };
    // Goes through a copy of the stores, and before the feeds are read, so that responses already
    // counted are no longer reported as new.
    for (const auto& [id, store] : ServerStores{GetServerStores()}.connected)
        store->noteCounted();
    {
        const WorkflowStoreLock lock;
        forEach(SOAP.getFeedEntries(WorkflowGroup::initiated),
            [&](const CAS::Cab& entry, CAS::Cab& record) {
                const std::int32_t now = entry.getInt("NewChildren", 0);
                // Only the difference goes into the total. With 12 responses, 3 of them new before
                // and 5 now, the total becomes 14; a second run with the same feed adds 5 - 5 and
                // changes nothing.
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
    // No id, since several records may have changed.
    if (hasChanged)
        workflows.notifyListeners(WorkflowEvent::changed, nullptr);
}

void ListenToServers()
{
    static bool isListening = false;
    // The flag is set only once SOAP is there, so a call that comes too early doesn't use up the
    // single registration.
    if (SOAP && !std::exchange(isListening, true))
        SOAP.registerCallback(hostCallback<OnSoapCompletion>(), nullptr);
}
