#pragma once

#include "forms/host/values/cab.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class CDocDataStoreBase;
class CWorkflowInfo;
class DocFormState;
class Mutex;
struct RecordedResponse;

// What listeners hear. Without an id the event means all workflows.
enum class WorkflowEvent { added = 1, removed = 2, changed = 3 };
using WorkflowListener
    = void (*)(WorkflowEvent event, const CAS::Text* workflowId, void* clientData);

// The records of distributed and received forms, over all documents and all runs of the viewer. All
// the person's processes share them; see workflow_info.h for what they hold.
//
// Who reads a record, changes and commits it holds a WorkflowStoreLock from the first to the last:
// taking it may read the store anew, and then records and views from before are gone. Nobody holds
// it while the person is asked something.
class WorkflowStore {
public:
    WorkflowStore();
    ~WorkflowStore();
    WorkflowStore(const WorkflowStore&) = delete;
    WorkflowStore& operator=(const WorkflowStore&) = delete;

    // Raises what keeps it from being read.
    void open();
    void close(); // it stays, and knows no record any more
    bool isOpen() const { return store_ != nullptr; }

    // Records, to be worked on in place. No cabinet when there is none.

    CAS::Cab findWorkflowRecord(const CAS::Text& workflowId) const;
    CAS::Cab createWorkflowRecord(const CAS::Text& workflowId); // or the one that is there
    CAS::Cab getGlobalRecord(); // of what concerns all workflows
    // Tells the other processes, too. Where the store can't be kept, the person hears of it once,
    // and not before there is something to keep.
    void commitStore();
    bool isOwnWorkflow(const CAS::Text& workflowId) const; // the person has started it
    std::int32_t getServerWorkflowCount(const CAS::Text& serverName) const;

    CWorkflowInfo* getWorkflowInfo(const CAS::Text& workflowId); // lent; null without a record
    using WorkflowVisitor = std::function<bool(const CAS::Text& workflowId)>; // false ends the walk
    void visitAllWorkflows(const WorkflowVisitor& visitor) const;
    void visitUpdatedWorkflows(const std::function<bool(CWorkflowInfo&)>& visitor) const;

    // What happens to workflows, recorded

    CAS::Cab createInitiatedWorkflow(const CAS::Cab& distribution); // the record
    void addInvitees(const CAS::Text& workflowId, const CAS::Text& invitees);
    void noteReceivedFormOpened(const DocFormState& form);
    void recordResponses(
        const CAS::Text& workflowId, const std::vector<RecordedResponse>& responses);
    // Its server knows it no more. False without a record, which may stay.
    bool endWorkflow(const CAS::Text& workflowId, bool deleteRecord);
    void resumeWorkflow(const CAS::Text& workflowId); // one that has ended
    bool deleteWorkflowRecord(const CAS::Text& workflowId); // and nothing else

    // Folders of the tracker, one list for initiated workflows and one for received ones. The role
    // is that of CWorkflowInfo.

    std::vector<CAS::Text> getFolders(int role) const;
    bool addFolder(int role, const CAS::Text& name); // false when it was there
    bool removeFolder(int role, const CAS::Text& name); // with all the workflows in it

    // A listener is its routine and its client.
    void addListener(WorkflowListener routine, void* clientData);
    void removeListener(WorkflowListener routine, void* clientData);
    void notifyListeners(WorkflowEvent event, const CAS::Text* workflowId);
    void beginUpdate(); // until endUpdate listeners hear nothing, and then once of everything
    void endUpdate();

private:
    friend class WorkflowStoreLock;
    void waitForMutex();
    void lockStore();
    void unlockStore();
    void reloadStore();
    void syncBackup();
    void countServerWorkflow(const CAS::Text& workspaceURL, int change);
    void eraseRecord(const CAS::Text& workflowId);
    static void onStoreWritten(
        Atom section, const char* key, const char* writer, std::uint32_t flag, void* store);

    const std::string instanceId_; // of this process, for the others
    std::unique_ptr<Mutex> mutex_;
    int locks_ = 0;
    std::unique_ptr<CDocDataStoreBase> store_; // null until it is open, and after it was closed
    bool canBeKept_ = false; // in a file that other processes are kept from meanwhile
    bool isFailureTold_ = false;
    std::size_t storeStamp_ = 0; // of the file as it was read or written last
    std::map<std::string, std::unique_ptr<CWorkflowInfo>> infos_;

    std::vector<std::pair<WorkflowListener, void*>> listeners_;
    bool isUpdating_ = false;
    bool notificationIsPending_ = false;
};

WorkflowStore& GetWorkflowStore();

// Keeps the person's other processes from the store. Locks nest.
class WorkflowStoreLock {
public:
    WorkflowStoreLock() { GetWorkflowStore().lockStore(); }
    ~WorkflowStoreLock() { GetWorkflowStore().unlockStore(); }
    WorkflowStoreLock(const WorkflowStoreLock&) = delete;
    WorkflowStoreLock& operator=(const WorkflowStoreLock&) = delete;
};
