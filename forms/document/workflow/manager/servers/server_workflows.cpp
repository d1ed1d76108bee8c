/*
 * Keeps the recorded workflows joined to the places on servers where their responses lie, and
 * brings those responses into the data sets. Attaching goes through the workflow store once and
 * fills the tables of GetServerStores, which the other functions look up by workflow id. A refresh
 * starts the fetching, and a scheduled update imports what has come, saves it and then writes the
 * new counts into the record. Ending runs the other way round: the last responses are collected
 * first, then the server's side is removed, and the record and the data set are marked last.
 * Records are looked up again under WorkflowStoreLock before they are changed.
 */
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/manager/data_set_place.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/servers/submission_history.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/online/authentication.h"
#include "forms/document/workflow/online/online_service.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/messages.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/readable_address.h"
#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>
#include <chrono>

namespace {

// The store may be read anew while it is in use.
CAS::Cab copyRecord(const CAS::Text& workflowId)
{
    // Callers test handle() on the copy, since the id may have no record. Changes to the copy
    // don't reach the store, so whoever writes looks the record up again.
    return CAS::Cab::copyFrom(GetWorkflowStore().findWorkflowRecord(workflowId).handle());
}

// An id that GetPlainWorkflowId changes carries a recipient's addition, as those from
// MakeRecipientWorkflowId do. Such a workflow has responses to send, not a folder of responses to
// read.
bool isOfRecipient(const CAS::Text& workflowId)
{
    return GetPlainWorkflowId(workflowId).compare(workflowId) != 0;
}

// The address of the server's folder. Empty for one that nobody else can reach.
std::string addressOfStart(const CAS::Cab& distribution)
{
    const std::string start = distribution.getText("initiationURL").utf8();
    // An address that has its scheme already is complete. An empty one goes back as it is, and
    // ConnectServerWorkflow then refuses to start.
    if (start.empty() || start.find("://") != start.npos)
        return start;
    const std::string driver = distribution.getText("driver").utf8();
    if (driver == WorkflowDriver::webDAV || driver == WorkflowDriver::sharepoint)
        return "http:/" + start;
    return ServerURLOfPath(ParseRecordPath(distribution.getText("initiationURL")));
}

// The initiator gets what he sends to others, unless he has said otherwise.
CAS::Text withInitiator(const CAS::Cab& distribution)
{
    CAS::Text invitees = distribution.getText("invitees");
    const CAS::Cab options = CAS::Cab::own(PeluView.getPrefTable("HostedServices", "EmailOptions"));
    const CAS::Text initiator = distribution.getText("initiatorEmail");
    // Without a stored preference the copy is on. An empty list stays empty, so that the initiator
    // doesn't become the sole invitee.
    if (!options.getBool("CopyMe", true) || invitees.isEmpty() || initiator.isEmpty())
        return invitees;
    // The list is separated by semicolons: "a;b" with the initiator "c" becomes "a;b;c".
    invitees.append(CAS::Text::fromChar(';'));
    invitees.append(initiator);
    return invitees;
}

// The store of a response that is with the viewer; null when there is one already.
std::shared_ptr<CAsyncWFStore> openQueued(const CAS::Text& recipientId, TrackerNode file)
{
    // The search goes by the file's node through the entries of all recipients, for one recipient
    // may have several responses waiting under the same id. The new store isn't entered here; the
    // caller does that once it knows that the response still waits.
    if (std::ranges::any_of(GetServerStores().queued,
            [&](const auto& entry) { return entry.second->folderNode() == file; }))
        return nullptr;
    const auto store = std::make_shared<CAsyncWFStore>(recipientId);
    store->openSubmission(file);
    return store;
}

// A response that an earlier run has left with the viewer.
void attachSubmission(const CAS::Text& recipientId, TrackerNode file)
{
    using Submission = CWorkflowInfo::CSubmissionInfo;
    const std::shared_ptr<CAsyncWFStore> store = openQueued(recipientId, file);
    if (!store)
        return;
    TrackerNodeInfo info;
    // When the viewer knows nothing of the file, the answer is filled in by hand, so that the loss
    // takes the same way as a failure that the viewer has reported.
    if (!SOAP.getTrackerNodeInfo(file, &info)) {
        info.node = file; // the viewer has lost it
        info.status = trackerAccessFailed;
    }
    // Takes over the list of children that came with the info, so that it is released on every way
    // out.
    const HostMemory<TrackerNode> children{info.children};
    // The viewer tries again in each run, and then tells.
    const Submission::Status status
        = mayTakeLater(info.status) ? Submission::queued : OnSubmissionStatus(info, recipientId);
    // Three ends are possible: an accepted response has its store closed, a refused one just lets
    // the store go, and one that still waits is entered in the table below.
    if (status == Submission::accepted)
        store->close();
    if (status != Submission::queued)
        return;
    GetServerStores().queued.emplace(recipientId.utf8(), store);
    // It has never heard of one whose program was killed before it could say that it is to go.
    if (info.status == trackerNoAnswerYet)
        SOAP.setTrackerNodeFlag(file, 0);
}

// What waits is tried at once, and what was refused goes again.
void sendAgain(const CAS::Text& recipientId)
{
    using Submission = CWorkflowInfo::CSubmissionInfo;
    // Filled under the lock and used after it, so that the stores are opened and the viewer is set
    // going when the record has been committed and the lock released.
    std::vector<TrackerNode> files;
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = GetWorkflowStore().findWorkflowRecord(recipientId);
        for (const TrackerNode file : ListSubmissions(record)) {
            const HostMemory<char> address{SOAP.getTrackerNodeUri(file)};
            // Passes over files for which the viewer has no address, and those that have arrived,
            // which would otherwise be sent twice.
            if (!address || GetSubmissionStatus(record, file) == Submission::accepted)
                continue;
            PutSubmissionStatus(record, file, Submission::queued);
            record.putInt("submissionQueued", static_cast<std::int32_t>(file));
            files.push_back(file);
        }
        // Without a file to send, the record is unchanged and nothing needs writing.
        if (!files.empty())
            GetWorkflowStore().commitStore();
    }
    for (const TrackerNode file : files) {
        // Null means that the response has its store in the table already. The flag below is set
        // in either case, since that is what makes the viewer try at once.
        if (const auto store = openQueued(recipientId, file))
            GetServerStores().queued.emplace(recipientId.utf8(), store);
        SOAP.setTrackerNodeFlag(file, 0);
    }
}

// Connects a workflow that the person has started. The workspace is opened again before its folder
// of responses, and the store enters the table only when both steps are done and the folder could
// be opened.
void attachResponses(const CAS::Text& workflowId, const CAS::Cab& record)
{
    const auto store = std::make_shared<CAsyncWFStore>(record);
    store->reopenWorkspace();
    if (store->openResponsesFolder()) {
        GetServerStores().connected[workflowId.utf8()] = store;
        return;
    }
    const WorkflowStoreLock lock;
    // The record passed in may be a copy, so the current one is looked up under the lock; it may
    // be gone by now. Once marked unreachable, it is passed over by attachWorkflow, which takes
    // active ones only.
    if (CAS::Cab current = GetWorkflowStore().findWorkflowRecord(workflowId); current.handle()) {
        current.putInt("state", CWorkflowInfo::unreachable);
        GetWorkflowStore().commitStore();
    }
}

// Decides by driver and id what a recorded workflow needs at the start of a run. A record without
// a state counts as active.
void attachWorkflow(const CAS::Text& workflowId)
{
    const CAS::Cab record = copyRecord(workflowId);
    const std::int32_t type = WorkflowTypeFromDriver(record.getText("driver"));
    if (!record.handle() || type == WorkflowType::email
        || record.getInt("state", CWorkflowInfo::active) != CWorkflowInfo::active)
        return;
    // This ends the workflow's record instead of connecting it. ConnectOpenDataSet can still
    // connect to its responses later, through reconnectOnlineService.
    if (type == WorkflowType::onlineService)
        CloseOnlineServiceWorkflow(workflowId);
    else if (!isOfRecipient(workflowId))
        attachResponses(workflowId, record);
    else
        for (const TrackerNode file : ListSubmissions(record))
            if (GetSubmissionStatus(record, file) == CWorkflowInfo::CSubmissionInfo::queued)
                attachSubmission(workflowId, file);
}

// Also of those that were archived, as the table of people has them.
std::int32_t countOfAll(const CAS::Cab& record)
{
    // The sum is made afresh from all people instead of adding to the old number, so an update
    // that runs twice doesn't count anything twice. Returning true keeps the enumeration going.
    std::int32_t count = 0;
    CWorkflowInfo{record}.enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& person) {
        count += person.numTotalResponses;
        return true;
    });
    return count;
}

void tellOfWaiting(DocFormState& dataSet, std::int32_t count)
{
    if (count == 0)
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/NotYet");
    message.replaceCString("%1", CAS::Text::fromInt(count));
    ShowAlertWithType(dataSet.getViewDoc(), message, true);
}

// Imports what has been fetched into an open data set, then brings the record and its listeners up
// to date. It does nothing while the store is refreshing, receiving files or importing already.
void updateDataSet(DocFormState& dataSet)
{
    // Strangers may have sent thousands: what comes in meanwhile is to be seen.
    constexpr std::chrono::seconds longestImport{30};
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    // Held by its own pointer, since the table may drop the store during the import. In the
    // condition below, isImporting is set last, so that an early return for another reason doesn't
    // leave it set.
    const std::shared_ptr<CAsyncWFStore> store = FindServerStore(workflowId);
    // While new ones are still coming, there is an update at the end, with all in their order.
    if (!store || store->isRefreshing() || store->areFilesComing()
        || std::exchange(store->isImporting, true))
        return;
    // Declared outside the lambda because the counts are needed after it. Failures inside come
    // back as an error number, so that isImporting is reset below on that way, too.
    ImportedResponses imported;
    const std::int32_t error = tryHost([&] {
        // Another program may be gathering, too.
        FollowNewerFile(dataSet.getPDDoc());
        std::int32_t serverError = 0;
        const std::vector<ArrivedResponse> arrived
            = store->scanResponsesFolder(dataSet.getPDDoc(), serverError);
        // An error of the server is told, but what did arrive is imported all the same.
        if (serverError)
            TellOfMissing(StatusOfServerError(serverError), &dataSet, *store);
        // With nothing to import, this says whether the file on disk already holds all that the
        // open document has; an import replaces it with its own result.
        imported.areSaved = !HasUnsavedChanges(dataSet.getPDDoc());
        if (!arrived.empty())
            imported = ImportArrivedResponses(dataSet, arrived, longestImport);
        // The fetched copies may go only when the data set that took them in is on disk. Before
        // that, they would be needed again after a failed save. Those that still wait are named in
        // the call.
        if (imported.areSaved)
            store->forgetCopies(imported.waiting);
        if (!arrived.empty() && imported.count == 0)
            FollowNewerFile(dataSet.getPDDoc()); // it has been quicker
        // Adds what was fetched but couldn't be read to what couldn't be fetched: 2 and 3 give one
        // message about 5, and 0 gives none.
        tellOfWaiting(dataSet, imported.unread + store->countUnfetched());
    });
    store->isImporting = false;
    if (error) {
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/NotAdded"), reason;
        if (PeluSupport.getErrorText(error, reason.handle())) {
            message.append(CAS::Text::fromChar(' '));
            message.append(reason);
        }
        ShowAlertWithType(dataSet.getViewDoc(), message, true);
    }
    // The record keeps its counts and date when nothing was added.
    if (error || imported.count == 0)
        return;
    dataSet.messageBar.showNotice(
        MakeMessageWith(IDS_SHAREDWF_UPDATE_NEW_DATA, CAS::Text::fromInt(imported.count)),
        "QV_Form_Lg_N.png");
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        // What was new is now in the data set, so the new ones start from 0 again while the total
        // is counted afresh.
        record.putInt("numNewResponses", 0);
        record.putInt("numResponses", countOfAll(record));
        record.putText("lastUpdateDate", CurrentDateText());
        workflows.commitStore();
    }
    // Comes after the commit and outside the lock's block, so that listeners who read the record
    // find the new counts.
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
}

// Whether it goes on. The file says so, too, unless it waits for other changes to be saved.
void noteCollectionState(DocFormState& dataSet, CWorkflowInfo::State state)
{
    constexpr std::uint32_t needsSaving = 2, whole = 0x21;
    const PDDoc document = dataSet.getPDDoc();
    // Asked before the state is set, since setting it changes the document. With other changes
    // pending, the state is only set in the open document and reaches the file when the person
    // saves.
    const bool isSaved = !(PDModel.getDocFlags(document) & (docModified | needsSaving));
    if (!isSaved)
        return dataSet.setWorkflowInt("dataCollectionState", state);
    tryHost([&] {
        const DataSetLock lock{document};
        // The file is about to be written whole, so what another program has put there is taken
        // over first; otherwise this save would replace it. The lock spans both steps.
        TakeOverNewerFile(document);
        dataSet.setWorkflowInt("dataCollectionState", state);
        CAS::Path path;
        path.fromFile(PDModel.getDocFile(document));
        PDModel.saveDoc(document, whole, path.handle(), path.fileSystem());
    });
}

// In the record of a collection that has ended
constexpr const char* lostFolder = "hasLostFolder";
constexpr const char* endedByOthers = "isEndedByOthers";

// Its folder was only away for a while, as with the disk of its server.
void offerToGoOn(DocFormState& dataSet)
{
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    const CAS::Cab record = copyRecord(workflowId);
    // While the folder is still away there is no question. The marks in the record stay, so the
    // offer comes when the data set is next connected after the folder has returned.
    if (!PathOfServerURL(record.getText("workspaceURL").utf8()).isFolder())
        return;
    constexpr int yes = 1;
    CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/FolderBack");
    question.replaceCString("%1", NameInMessage(record.getText("formFileName")));
    if (AskYesNo(dataSet.getViewDoc(), question, true) != yes)
        return;
    // The record must be active before the last step: ConnectOpenDataSet would otherwise find it
    // ended with a lost folder and schedule this same offer again.
    GetWorkflowStore().resumeWorkflow(workflowId);
    noteCollectionState(dataSet, CWorkflowInfo::active);
    attachResponses(workflowId, record);
    ConnectOpenDataSet(dataSet);
}

// What people return through the online service outlives its workflow, which each run ends. Whoever
// opens the data set still gets it.
void reconnectOnlineService(const CAS::Text& workflowId)
{
    // Does nothing for other drivers, for an address that isn't the service's, or when a store is
    // there already. Unlike attachResponses, it leaves the record alone if the folder can't be
    // opened.
    const CAS::Cab record = copyRecord(workflowId);
    if (WorkflowTypeFromDriver(record.getText("driver")) != WorkflowType::onlineService
        || !IsOnlineServiceURL(record.getText("responsesDirURL").utf8())
        || FindServerStore(workflowId))
        return;
    const auto store = std::make_shared<CAsyncWFStore>(record);
    ListenToServers();
    if (store->openResponsesFolder())
        GetServerStores().connected[workflowId.utf8()] = store;
}

}

ServerStores& GetServerStores()
{
    static ServerStores stores;
    return stores;
}

std::shared_ptr<CAsyncWFStore> FindServerStore(const CAS::Text& workflowId)
{
    const auto& connected = GetServerStores().connected;
    const auto found = connected.find(workflowId.utf8());
    return found == connected.end() ? nullptr : found->second;
}

void ReleaseServerStores()
{
    // The fresh value also sets areAttached back to false, so a later AttachWorkflowStores goes
    // through the records again.
    GetServerStores() = {};
}

void AttachWorkflowStores()
{
    const WorkflowStore& store = GetWorkflowStore();
    // The flag is tested last, so a call that comes too early, without SOAP or an open store,
    // leaves it unset and a later call can do the work. It is set before the work because
    // attachWorkflow can come back here through CloseOnlineServiceWorkflow and RemoveWorkflow;
    // that inner call then returns at once.
    if (!SOAP || !store.isOpen() || std::exchange(GetServerStores().areAttached, true))
        return;
    ListenToServers();
    // The ids are gathered first because attaching may end workflows and commit the store, which
    // must not happen in the middle of the visit.
    std::vector<CAS::Text> workflows;
    store.visitAllWorkflows([&](const CAS::Text& id) {
        workflows.push_back(id);
        return true;
    });
    // Drops connections whose workflow has no record any more. One without a record stays if it
    // still awaits it, as after ConnectServerWorkflow, or if it has an info node.
    std::erase_if(GetServerStores().connected, [&](const auto& entry) {
        const bool isRecorded = std::ranges::any_of(
            workflows, [&](const CAS::Text& id) { return id.utf8() == entry.first; });
        // From now on the record alone keeps the connection, so it goes once that record has been
        // deleted.
        if (isRecorded)
            entry.second->awaitsRecord = false;
        return !isRecorded && !entry.second->awaitsRecord
            && entry.second->infoNode() == noTrackerNode;
    });
    for (const CAS::Text& id : workflows)
        if (!FindServerStore(id))
            attachWorkflow(id);
}

void RefreshWorkflowStores()
{
    // Attaching comes first so that the loop below also reaches the stores that it adds.
    AttachWorkflowStores();
    RefreshInitiatedCounts();
    ListenToServers();
    for (const auto& [id, store] : GetServerStores().connected)
        store->beginRefresh(false);
}

bool ConnectServerWorkflow(CAS::Cab& distribution)
{
    ListenToServers();
    const std::string url = addressOfStart(distribution);
    if (url.empty()) {
        ShowWarningAlertByCode(nullptr, IDS_ERROR_RESOURCE_NOT_FOUND);
        return false;
    }
    // The store works with its own settings, in which the address is complete and the initiator is
    // among the invitees.
    CAS::Cab settings{distribution};
    CAS::Text start = CAS::Text::fromUTF8(url);
    settings.putText("initiationURL", start);
    settings.putText("invitees", withInitiator(distribution));
    ServerCredentials credentials;
    constexpr std::int32_t isIn = 200;
    // Any status but 200 ends the attempt before something is put on the server. The status gives
    // the message; a general one stands in where it has no text.
    if (const std::int32_t status = Authenticate(url, credentials); status != isIn) {
        const CAS::Text reason = HTTPStatusText(status);
        ShowAlertWithType(nullptr,
            reason.isEmpty() ? MakeUIStringText(IDS_ERROR_FAIL_ACCESS_RESOURCE) : reason, true);
        return false;
    }
    const auto store = std::make_shared<CAsyncWFStore>(std::move(settings));
    if (!store->distribute())
        return false;
    // The settings that come back from the store include the initiator among the invitees. The
    // caller's own list is kept and put back: "a;b" goes out as "a;b;c", yet distribution still
    // says "a;b".
    const CAS::Text invitees = distribution.getText("invitees");
    ASExtra.copyCabInto(distribution.handle(), store->settings().handle());
    distribution.putText("invitees", invitees);
    // The record is written after this returns. Without the mark, AttachWorkflowStores could take
    // the connection for a leftover and drop it.
    store->awaitsRecord = true;
    GetServerStores().connected[distribution.getText("workflowId").utf8()] = store;
    return true;
}

bool RefreshWorkflow(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const std::int32_t type = WorkflowTypeFromDriver(record.getText("driver"));
    // Asked before the driver matters: for a recipient, refreshing means sending again what hasn't
    // been accepted.
    if (record.handle() && SOAP && isOfRecipient(workflowId)) {
        sendAgain(workflowId);
        return true;
    }
    if (!record.handle() || type == WorkflowType::onlineService)
        return false;
    // An open data set is refreshed together with its store, and the person is told even if
    // nothing is new. Otherwise only the store synchronizes. True is returned also when neither is
    // there.
    if (DocFormState* dataSet
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
        dataSet && type == WorkflowType::server)
        RefreshDataSet(*dataSet, true);
    else if (const auto store = FindServerStore(workflowId))
        store->restartSync();
    return true;
}

bool QueueSubmission(const CAS::Text& workflowId, CAS::File& data, const CAS::Text& url)
{
    ListenToServers();
    // The response is kept under the recipient's id, so that a person who answers his own form
    // doesn't mix it with the collection that he has started.
    const CAS::Text recipientId = MakeRecipientWorkflowId(workflowId);
    const auto store = std::make_shared<CAsyncWFStore>(recipientId);
    // Only a response that could be handed over is entered. The table takes several under one id,
    // so sending twice keeps both.
    if (!store->submitResponse(data, url))
        return false;
    GetServerStores().queued.emplace(recipientId.utf8(), store);
    return true;
}

// Gives the address of the published info, or an empty text if the workflow has no store or record
// or the publishing fails.
CAS::Text PublishWorkflowInfo(const CAS::Text& workflowId)
{
    const auto store = FindServerStore(workflowId);
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!store || !record.handle())
        return {};
    // Everybody who is to fill in the form can read it: no word of the others, nor of this machine.
    CAS::Cab published = CAS::Cab::create();
    // The record is copied key by key, not whole. Whatever is added to this list becomes readable
    // for everybody who gets the form.
    for (const char* key :
        {"workflowId", "driver", "initiatorName", "initiatorEmail", "formFileName", "sentDate"})
        published.putText(key, record.getText(key));
    published.putInt("distributionMethod", record.getInt("distributionMethod", 0));
    published.putBool("allowAnonymous", record.getBool("allowAnonymous", false));
    return store->publishWorkflowInfo(published) ? store->settings().getText("workflowInfoURL")
                                                 : CAS::Text{};
}

void ScheduleDataSetUpdate(DocFormState& dataSet, std::int32_t delay)
{
    if (!dataSet.dataSet)
        dataSet.dataSet = std::make_unique<TrackedDataSet>();
    // The callback refers to dataSet, which must therefore outlive the schedule. While a dialog is
    // open, the update is put off: a delay of 0 becomes 1, so that it doesn't come straight back,
    // and a delay of 90 stays 90.
    dataSet.dataSet->update.schedule(delay, [&dataSet, delay] {
        if (PeluViewUserInterface.isModalActive())
            ScheduleDataSetUpdate(dataSet, std::max(delay, 1));
        else
            updateDataSet(dataSet);
    });
}

// False means that there is nothing to offer: no address, a record that exists already, or a
// collection that has ended. True says that the offer applied, even if the person declined or had
// asked not to be asked.
bool OfferToConnect(DocFormState& dataSet, bool asksAgain)
{
    const CAS::Text url = dataSet.getWorkflowText("workflowInfoUrl");
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    // The id is part of the key, so the choice holds for this workflow and not for others.
    const std::string question = "DontAskWFReconnect" + workflowId.utf8();
    if (url.isEmpty() || GetWorkflowStore().findWorkflowRecord(workflowId).handle()
        || dataSet.getWorkflowInt("dataCollectionState") == CWorkflowInfo::ended)
        return false;
    if (!asksAgain && PeluView.getAlertChoice(question.c_str()) != 0)
        return true;
    constexpr int yes = 1;
    bool isLastTime = false;
    CAS::Text message = MakeUIStringText(IDS_SHAREDWF_WF_NOT_CONNECTED_ASK);
    // Direction marks in an address could make it read in another order than it has, so they are
    // shown escaped.
    message.replaceCString(
        "%1", CAS::Text::fromUTF8(escapeDirectionMarks(readableAddress(url.utf8()))));
    const int answer = AskWithTwoButtons(dataSet.getViewDoc(), message, IDS_YES, IDS_NO,
        questionIcon, &isLastTime, IDS_DONT_ASK_AGAIN);
    // Kept whatever the answer was, so after a yes, too, there is no question next time unless
    // asksAgain is set.
    if (isLastTime)
        PeluView.setAlertChoice(question.c_str(), 1);
    if (answer != yes)
        return true;
    // Only the driver and the id are known here, as there is no record. The store gets the address
    // of the workflow's info to go on from.
    CAS::Cab settings = CAS::Cab::create();
    settings.putText("driver", CAS::Text::fromBytes(WorkflowDriver::sharedFolder));
    settings.putText("workflowId", workflowId);
    const auto store = std::make_shared<CAsyncWFStore>(std::move(settings));
    ListenToServers();
    if (store->openWorkflowInfo(url))
        GetServerStores().connected[workflowId.utf8()] = store;
    return true;
}

void RefreshDataSet(DocFormState& dataSet, bool tellsOfNothingNew)
{
    const auto store = FindServerStore(dataSet.getWorkflowText("workflowId"));
    if (!store)
        return;
    store->tryAgain();
    store->beginRefresh(tellsOfNothingNew);
}

void ConnectOpenDataSet(DocFormState& dataSet)
{
    if (dataSet.getWorkflowType() == WorkflowType::email)
        return;
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    // Counted in sixtieths of a second: 108000 / 60 is 1800 seconds, and 90 is a second and a
    // half.
    constexpr std::int32_t halfAnHour = 108000;
    constexpr std::int32_t onceItIsShown = 90;
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    // Needs dataSet.dataSet to exist; unlike ScheduleDataSetUpdate, this function doesn't create
    // it. The question waits a moment so that it doesn't come before the document is on the
    // screen.
    if (!record.handle())
        return dataSet.dataSet->refresh.schedule(
            onceItIsShown, [&dataSet] { OfferToConnect(dataSet, false); });
    if (record.getInt("state", CWorkflowInfo::active) == CWorkflowInfo::ended
        && record.getBool(lostFolder, false))
        return dataSet.dataSet->refresh.schedule(
            onceItIsShown, [&dataSet] { offerToGoOn(dataSet); });
    // Must come before the refresh, which finds its store in the table and does nothing without
    // one.
    reconnectOnlineService(workflowId);
    RefreshDataSet(dataSet, false);
    // Each run schedules the next one, so the state of the record is looked at anew every time.
    dataSet.dataSet->refresh.schedule(halfAnHour, [&dataSet] { ConnectOpenDataSet(dataSet); });
}

void DeleteRemovedFromServer(const DocFormState& dataSet)
{
    if (const auto store = FindServerStore(dataSet.getWorkflowText("workflowId")))
        store->deleteRemoved(dataSet.getPDDoc());
}

// Ending

namespace {

bool hasLostFolder(const CAS::Text& workflowId)
{
    const auto store = FindServerStore(workflowId);
    // Needs the store in the table. After RemoveWorkflow has erased it the answer is false, so
    // callers ask beforehand.
    return store && !isOfRecipient(workflowId) && store->isWorkspaceGone();
}

// Adds everything that is on the server to the data set, before the workflow ends there. False,
// after an alert, when something would be lost.
bool collectLastResponses(const CAS::Text& workflowId)
{
    const auto store = FindServerStore(workflowId);
    const CAS::Cab record = copyRecord(workflowId);
    // Without a store or a record, and for a recipient, there is nothing to collect, so the end
    // may go ahead.
    if (!store || !record.handle() || isOfRecipient(workflowId))
        return true;
    if (hasLostFolder(workflowId)) {
        constexpr int yes = 1;
        CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/FolderGone");
        question.replaceCString("%1", NameInMessage(record.getText("formFileName")));
        if (AskYesNo(nullptr, question, true) != yes)
            return false;
        // The folder may have come back while the question stood open. Then its responses are
        // collected below as usual, in spite of the yes.
        if (hasLostFolder(workflowId)) // and nobody has put it back meanwhile
            return true;
    }
    const CAS::Path path = FindDataSet(workflowId, record);
    // Without a data set the responses would have nowhere to go, so the workflow must not end.
    if (!path.hasPath()) {
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/NoResponseFile");
        message.replaceCString("%1", NameInMessage(record.getText("formFileName")));
        ShowAlertText(nullptr, message);
        return false;
    }
    // isSaving tells which step a failure fell into and so chooses the alert. It starts as true to
    // cover opening the data set and saving its pending changes.
    bool isComplete = false, isSaving = true;
    std::vector<CAS::Text> left;
    const std::int32_t error = tryHost([&] {
        const FormFile file{path};
        DocFormState* dataSet = GetOpenDocuments().getDocStateForDocument(file.get());
        TempFilePath folder;
        if (!dataSet || folder.createEmpty({}))
            return;
        // It may have answers that a full disk had no room for.
        if (HasUnsavedChanges(file.get()))
            PDModel.saveDoc(file.get(), writeAnew, path.handle(), path.fileSystem());
        isSaving = false;
        store->reopenWorkspace(); // an earlier attempt may have left it closed
        // Lives through all rounds, because the loop compares the size of seen before and after
        // each fetch.
        WorkspaceFiles files;
        // More may come in while they are read, until nobody can put anything there any more.
        bool isClosed = false, mayHaveMore = true;
        while (left.empty() && mayHaveMore) {
            // Suppose three files lie there: the first round sees 3, the second nothing new and
            // closes the workspace. A successful close forces a third round for what slipped in
            // before it. If that finds nothing, the loop ends; otherwise it goes on until a round
            // does.
            const std::size_t before = files.seen.size();
            if (!store->fetchNew(file.get(), folder.path().parent(), files))
                return;
            if (!files.arrived.empty()) {
                // Set again around the import, so that leaving with unsaved responses brings the
                // alert about saving.
                isSaving = true;
                ImportedResponses imported = ImportArrivedResponses(*dataSet, files.arrived);
                if (!imported.areSaved)
                    return;
                isSaving = false;
                left = std::move(imported.waiting);
            }
            // Files that can't be imported hold up the end just like responses that wait, since
            // removing the server's folder would take them along.
            left.insert(left.end(), files.others.begin(), files.others.end());
            mayHaveMore = files.seen.size() != before;
            if (left.empty() && !mayHaveMore && !isClosed)
                mayHaveMore = isClosed = store->closeWorkspace();
        }
        isComplete = left.empty();
    });
    // The collection goes on after a failure, so people must be able to put responses there again.
    if (!isComplete)
        store->reopenWorkspace();
    // What was left behind is told before a saving error, and the general message comes last, so
    // the person gets a single alert with the most exact reason.
    if (!left.empty()) {
        constexpr std::size_t mostNamed = 10;
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/NotEmpty");
        message.fillIn({NameInMessage(record.getText("formFileName")),
            CAS::Text::fromUTF8(ListInSentence(left.size(), mostNamed,
                [&](std::size_t i) { return NameInMessage(left[i]).utf8(); }))});
        ShowAlertText(nullptr, message);
    } else if (isSaving) {
        ShowAlertByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_ERROR);
    } else if (error || !isComplete) {
        ShowAlertText(nullptr,
            MakeMessageWith(IDS_ERROR_FAIL_DELETE_WORKFLOW, record.getText("formFileName")));
    }
    return !error && isComplete;
}

void markDataSetAsEnded(const CAS::Text& workflowId, const CAS::Cab& record)
{
    // An open data set is marked through its own state, which respects its unsaved changes. A
    // closed one is opened just for the mark, and a failure there doesn't hold up the end.
    if (DocFormState* dataSet
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet))
        noteCollectionState(*dataSet, CWorkflowInfo::ended);
    else if (const CAS::Path path = FindDataSet(workflowId, record); path.hasPath())
        tryHost([&] {
            const FormFile file{path};
            if (DocFormState* closed = GetOpenDocuments().getDocStateForDocument(file.get()))
                noteCollectionState(*closed, CWorkflowInfo::ended);
        });
}

// Why a collection can't end for now, and maybe never will.
enum class Obstacle { none, noDataSet, noServer };
Obstacle findObstacle(const CAS::Text& workflowId, CAsyncWFStore& store)
{
    store.reopenWorkspace(); // an earlier attempt may have left it closed
    // No obstacle here, because collectLastResponses asks about a missing folder itself. It must
    // be tested before the folder is tried, or it would count as a server out of reach.
    if (store.isWorkspaceGone()) // then the person is asked whether it has ended
        return Obstacle::none;
    const CAS::Path folder = PathOfServerURL(store.settings().getText("workspaceURL").utf8());
    bool isThere = false;
    for (int tries = 0; tries < 3 && !isThere; ++tries) // a busy server may fail once
        isThere = folder.hasPath() && folder.isFolder();
    if (!isThere)
        return Obstacle::noServer;
    return FindDataSet(workflowId, copyRecord(workflowId)).hasPath() ? Obstacle::none
                                                                     : Obstacle::noDataSet;
}

// Has the tracker forget it all the same, if the person wants that. Nobody answers in vain without
// a word, unless he has agreed to that, too.
bool abandonCollection(const CAS::Text& workflowId, CAsyncWFStore& store, Obstacle obstacle)
{
    const CAS::Text form = copyRecord(workflowId).getText("formFileName");
    const auto makeMessage = [&](const char* key) {
        const std::string folder = store.settings().getText("workspaceURL").utf8();
        CAS::Text message = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ServerStatus/"} + key);
        message.fillIn({NameInMessage(form),
            CAS::Text::fromUTF8(escapeDirectionMarks(readableAddress(folder)))});
        return message;
    };
    // With the server in reach, the folder can at least be closed to new responses. Without it,
    // the person can only agree that it stays as it is.
    const bool isReached = obstacle == Obstacle::noDataSet;
    constexpr int yes = 1;
    if (AskYesNo(nullptr, makeMessage(isReached ? "RemoveAnyway" : "RemoveUnreached"), true) != yes)
        return false;
    bool isClosed = false;
    if (isReached)
        tryHost([&] { isClosed = store.closeWorkspace(); });
    // As long as people could still send, forgetting the collection would lose their answers
    // unnoticed, so it stays.
    if (isReached && !isClosed) {
        ShowAlertText(nullptr, makeMessage("NotClosed"));
        return false;
    }
    // Made before the store is closed, because the message takes the folder's address from its
    // settings.
    const CAS::Text whatIsLeft = makeMessage("LeftOnServer");
    store.close();
    // With the entry gone, the RemoveWorkflow that follows finds no store and leaves the server's
    // files alone. The caller must hold the store itself, since this drops the table's share.
    GetServerStores().connected.erase(workflowId.utf8());
    if (isReached)
        ShowNoteText(nullptr, whatIsLeft);
    return true;
}

}

// Collects without ending anything: the workspace stays open and the person isn't asked. True also
// when there is nothing to collect, as without a store or with the folder gone.
bool CollectNewResponses(const CAS::Text& workflowId)
{
    AttachWorkflowStores();
    const auto store = FindServerStore(workflowId);
    if (!store || isOfRecipient(workflowId) || hasLostFolder(workflowId))
        return true;
    const CAS::Path path = FindDataSet(workflowId, copyRecord(workflowId));
    bool areIn = false;
    tryHost([&] {
        const FormFile file{path};
        DocFormState* const dataSet = GetOpenDocuments().getDocStateForDocument(file.get());
        TempFilePath folder;
        WorkspaceFiles files;
        if (!dataSet || folder.createEmpty({})
            || !store->fetchNew(file.get(), folder.path().parent(), files))
            return;
        areIn = true;
        if (files.arrived.empty())
            return;
        const ImportedResponses imported = ImportArrivedResponses(*dataSet, files.arrived);
        // Responses that were imported but couldn't be saved don't count as collected.
        areIn = imported.areSaved;
        tellOfWaiting(*dataSet, imported.unread);
    });
    return areIn;
}

bool RemoveWorkflow(const CAS::Text& workflowId, bool deleteRecord)
{
    AttachWorkflowStores();
    WorkflowStore& workflows = GetWorkflowStore();
    // If the server refuses, the table and the record stay as they are, so the removal can be
    // tried again. Without a store, only the record is left to end.
    if (const auto store = FindServerStore(workflowId); store && !store->removeFromServer()) {
        const CAS::Text form = workflows.findWorkflowRecord(workflowId).getText("formFileName");
        CAS::Text message = MakeUIStringText(IDS_ERROR_FAIL_DELETE_WORKFLOW);
        message.replaceCString(
            "%1", form.isEmpty() ? MakeUIStringText(IDS_SHAREDWF_UNKNOWN_FILE) : form);
        ShowAlertWithType(nullptr, message, true);
        return false;
    }
    GetServerStores().connected.erase(workflowId.utf8());
    return workflows.endWorkflow(workflowId, deleteRecord);
}

bool RemoveCollection(const CAS::Text& workflowId)
{
    AttachWorkflowStores();
    if (const auto store = FindServerStore(workflowId)) {
        const Obstacle obstacle = findObstacle(workflowId, *store);
        // Without an obstacle, the ordinary end runs, with its collecting and marking. That
        // function serves here for any driver, not just for the online service.
        if (obstacle == Obstacle::none ? !CloseOnlineServiceWorkflow(workflowId)
                                       : !abandonCollection(workflowId, *store, obstacle))
            return false;
    }
    // Both ways have taken the store out of the table, so this call just deletes the record.
    return RemoveWorkflow(workflowId, true);
}

bool CloseOnlineServiceWorkflow(const CAS::Text& workflowId)
{
    // What people have returned must not go with the server's folder.
    if (!collectLastResponses(workflowId))
        return false;
    // Must be asked before RemoveWorkflow, which erases the store that the answer comes from.
    const bool isFolderLost = hasLostFolder(workflowId);
    // The record is kept, for the end and the lost folder are written into it next.
    if (!RemoveWorkflow(workflowId, false))
        return false;
    WorkflowStore& workflows = GetWorkflowStore();
    const WorkflowStoreLock lock;
    CAS::Cab record = workflows.findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    record.putInt("state", CWorkflowInfo::ended);
    // ConnectOpenDataSet reads this when the data set is opened later and offers to go on if the
    // folder is back.
    record.putBool(lostFolder, isFolderLost);
    workflows.commitStore();
    markDataSetAsEnded(workflowId, record);
    return true;
}

// For an end that was made elsewhere: the connection is closed, but removeFromServer isn't called
// and no responses are collected.
void FollowEndOfWorkflow(const CAS::Text& workflowId)
{
    if (const auto store = FindServerStore(workflowId))
        store->close();
    GetServerStores().connected.erase(workflowId.utf8());
    WorkflowStore& workflows = GetWorkflowStore();
    workflows.endWorkflow(workflowId, false);
    const WorkflowStoreLock lock;
    CAS::Cab record = workflows.findWorkflowRecord(workflowId);
    record.putInt("state", CWorkflowInfo::ended);
    // Tells this end from one made here, so that FollowResumedWorkflow may take it back without a
    // question.
    record.putBool(endedByOthers, true);
    workflows.commitStore();
}

bool FollowResumedWorkflow(const CAS::Text& workflowId)
{
    const CAS::Cab record = copyRecord(workflowId);
    // A workflow that was ended here stays ended, even if its folder exists. One ended by others
    // goes on only when its folder can be reached.
    if (!record.getBool(endedByOthers, false)
        || !PathOfServerURL(record.getText("workspaceURL").utf8()).isFolder())
        return false;
    GetWorkflowStore().resumeWorkflow(workflowId);
    attachResponses(workflowId, record);
    return true;
}
