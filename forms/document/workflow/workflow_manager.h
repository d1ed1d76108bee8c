#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/store/doc_data_store.h"
#include "forms/host/files/path.h"
#include "forms/util/files/named_mutex.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class CWorkflowInfo;

// What listeners hear. Without an id the event means all workflows.
enum class WorkflowEvent { added = 1, removed = 2, changed = 3 };
using WorkflowListener
    = void (*)(WorkflowEvent event, const CAS::Text* workflowId, void* clientData);

// Distributed and received forms, over all documents and all runs of the viewer. Their records
// stand in a store that all the person's processes share; see workflow_info.h for what they hold.
//
// Who reads a record, changes and commits it holds a WorkflowStoreLock from the first to the last:
// taking it may read the store anew, and then records and views from before are gone. Nobody holds
// it while the person is asked something.
class CFormWorkFlowMgr {
public:
    CFormWorkFlowMgr();
    ~CFormWorkFlowMgr();
    CFormWorkFlowMgr(const CFormWorkFlowMgr&) = delete;
    CFormWorkFlowMgr& operator=(const CFormWorkFlowMgr&) = delete;

    bool init(); // false, after an alert, when the store can't be had
    void releaseAll(); // the manager stays, and knows no record any more

    // Documents. States are made when they are first asked for; null without a document.

    DocFormState* getDocStateForView(ViewDoc view);
    DocFormState* getDocStateForDocument(PDDoc document);
    void releaseDocStateForView(ViewDoc view);
    void releaseDocStateForDocument(PDDoc document);
    // The document of that workflow that is in that state and on screen; null when there is none.
    DocFormState* findOpenDocState(const CAS::Text& workflowId, std::uint32_t state);
    bool hasDocumentInState(std::uint32_t state) const;
    void setFieldHighlightForAll(bool on);
    void setMessageBarStateForAll(bool shown);

    // Around a submission by mail. The first is false when nothing may be sent, and tells whether
    // the workflow has the texts of the mail; the second hears of one that has left.
    bool beforeSubmit(const SubmitRequest& request, bool& isWorkflowMail);
    void afterSubmit(const SubmitRequest& request);

    // Records, to be worked on in place. No cabinet when there is none.

    CAS::Cab findWorkflowRecord(const CAS::Text& workflowId) const;
    CAS::Cab createWorkflowRecord(const CAS::Text& workflowId); // or the one that is there
    CAS::Cab getGlobalRecord(); // of what concerns all workflows
    void commitStore(); // tells the other processes, too
    void reloadStore();
    bool isOwnWorkflow(const CAS::Text& workflowId) const; // the person has started it
    // Whether the document's workflow has a server and goes on.
    bool isWorkflowRecordActive(PDDoc document);

    CWorkflowInfo* getWorkflowInfo(const CAS::Text& workflowId); // lent; null without a record
    using WorkflowVisitor = std::function<bool(const CAS::Text& workflowId)>; // false ends the walk
    void visitAllWorkflows(const WorkflowVisitor& visitor) const;
    void visitUpdatedWorkflows(const std::function<bool(CWorkflowInfo&)>& visitor) const;

    // What happens to workflows, recorded

    CAS::Cab createInitiatedWorkflow(const CAS::Cab& distribution); // the record
    void addInvitees(const CAS::Text& workflowId, const CAS::Text& invitees);
    void noteReceivedFormOpened(ViewDoc view);
    void recordResponse(const CAS::Text& workflowId, const CAS::Text& name, const CAS::Text& email,
        const HostTimeRec& time, const CAS::Text& dataKey);

    // False when it could not be ended on its server. The record may stay.
    bool removeWorkflow(const CAS::Text& workflowId, bool deleteRecord);
    bool deleteWorkflowRecord(const CAS::Text& workflowId); // and nothing else

    // Folders of the tracker, one list for initiated workflows and one for received ones. The role
    // is that of CWorkflowInfo.

    std::vector<CAS::Text> getFolders(int role);
    bool addFolder(int role, const CAS::Text& name); // false when it was there
    bool removeFolder(int role, const CAS::Text& name); // with all the workflows in it

    // A listener is its routine and its client.
    void addListener(WorkflowListener routine, void* clientData);
    void removeListener(WorkflowListener routine, void* clientData);
    void notifyListeners(WorkflowEvent event, const CAS::Text* workflowId);
    void beginUpdate(); // until endUpdate listeners hear nothing, and then once of everything
    void endUpdate();

    // Letters and files of workflows. False when the person was told why not.

    bool sendReminder(const CAS::Text& workflowId, bool toEveryone);
    bool emailInitiator(const CAS::Text& workflowId);
    bool inviteRecipients(const CAS::Text& workflowId);
    // Whether the file is the workflow's form. The caller closes what he gets in `opened`, which
    // may be null.
    bool verifyFormFile(const CAS::Path& path, const CAS::Text& workflowId, PDDoc* opened);
    bool openWorkflowForm(const CAS::Text& workflowId);
    enum class OpenResult { failed = -1, opened = 0, cancelled = 1 };
    OpenResult openDataSet(const CAS::Text& workflowId);
    bool moveDataSet(const CAS::Text& workflowId);
    bool confirmWorkflowDeletion(const CAS::Text& workflowId, std::int32_t question);
    bool showRespondentData(const CAS::Text& workflowId, const CAS::Text& email);

    // Servers

    void attachWorkflowStores(); // once, until the store is read anew
    bool connectServerWorkflow(CAS::Cab& distribution);
    bool closeOnlineServiceWorkflow(const CAS::Text& workflowId);
    bool refreshWorkflow(const CAS::Text& workflowId);
    std::int32_t getServerWorkflowCount(const CAS::Text& serverName);
    bool queueSubmission(const CAS::Text& workflowId, CAS::File& data, const CAS::Text& url);

    // The tracker

    void setTrackerPanelState(bool isShown);
    void openTracker(const CAS::Text& workflowId = CAS::Text{}); // where that is selected
    // The desktop application of the online service. Where it isn't found, nothing is launched.
    bool findDesktopApp(CAS::Text& path);
    void launchDesktopApp(const CAS::Text& argument);

private:
    friend class WorkflowStoreLock;
    DocFormState* getDocState(PDDoc document, bool isInWindow);
    void waitForMutex();
    void lockStore();
    void unlockStore();
    void syncBackup();
    void countServerWorkflow(const CAS::Text& workspaceURL, int change);
    void eraseRecord(const CAS::Text& workflowId);
    static void onStoreWritten(
        Atom section, const char* key, const char* writer, std::uint32_t flag, void* manager);

    const std::string instanceId_; // of this process, for the others
    std::vector<std::unique_ptr<DocFormState>> documents_;

    std::unique_ptr<Mutex> mutex_;
    int locks_ = 0;
    std::unique_ptr<CDocDataStoreBase> store_; // null until init, and after releaseAll
    std::size_t storeStamp_ = 0; // of the file as it was read or written last
    std::map<std::string, std::unique_ptr<CWorkflowInfo>> infos_;
    bool storesAttached_ = false;

    std::vector<std::pair<WorkflowListener, void*>> listeners_;
    bool isUpdating_ = false;
    bool notificationIsPending_ = false;
};

CFormWorkFlowMgr* GetFormWorkFlowMgr();
void DestroyFormWorkFlowMgr();

// Keeps the person's other processes from the store. Locks nest.
class WorkflowStoreLock {
public:
    WorkflowStoreLock() { GetFormWorkFlowMgr()->lockStore(); }
    ~WorkflowStoreLock() { GetFormWorkFlowMgr()->unlockStore(); }
    WorkflowStoreLock(const WorkflowStoreLock&) = delete;
    WorkflowStoreLock& operator=(const WorkflowStoreLock&) = delete;
};

// Handlers of the tracker panel's notifications
void OnTrackerPanelShowing(void* data, void* clientData);
void OnTrackerPanelDestroying(void* data, void* clientData);

// Menu items
void DistributeFormCommand(void* clientData);
bool DistributeFormEnabled(void* clientData);
void ToggleHighlightFieldsCommand(void* clientData);
bool HighlightFieldsEnabled(void* clientData);
bool HighlightFieldsMarked(void* clientData);

// Notes in its workflow record that the document only wraps submitted data.
void MarkAsWorkflowEnvelope(PDDoc envelope);
