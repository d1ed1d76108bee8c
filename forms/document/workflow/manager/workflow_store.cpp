/*
 * Keeps the workflow records in a file that several processes share. open reads it under a named
 * mutex; later, lockStore compares the file's stamp with the last one seen and reloads the store
 * when somebody else has written. commitStore saves and publishes the change, and onStoreWritten
 * in other instances takes the lock so that they reload as well. Listeners in this process hear of
 * a reload as a change without an id.
 */
#include "forms/document/workflow/workflow_store.h"

#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/store/doc_data_store.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/named_mutex.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace {

constexpr const char* storeSection = "Forms";
constexpr const char* storeKey = "AdhocWorkflow";
constexpr const char* backupKey = "AdhocWorkflowBackup";

}

WorkflowStore::WorkflowStore()
    : instanceId_{NewUniqueIdText().utf8()}
{
}

WorkflowStore::~WorkflowStore()
{
    PeluViewUserInterface.unsubscribeDataChange(
        "FormsPrefs"_atom, "SyncWorkflow", hostCallback<onStoreWritten>(), this);
}

void WorkflowStore::open()
{
    PeluViewUserInterface.subscribeDataChange(
        "FormsPrefs"_atom, "SyncWorkflow", hostCallback<onStoreWritten>(), true, this);
    mutex_ = std::make_unique<Mutex>("__Peluform::WorkflowInfoMutext__");
    waitForMutex();
    // The error is held back until the mutex is unlocked, or others would go on waiting for it.
    const std::int32_t error = tryHost([&] {
        store_ = std::make_unique<CDocDataStoreBase>(storeSection, storeKey);
        storeStamp_ = store_->getFileStamp();
        tryHost([&] { syncBackup(); }); // on a full disk there is none
    });
    mutex_->unlock();
    if (error)
        raiseHostError(error);
    canBeKept_ = mutex_->exists();
}

void WorkflowStore::close()
{
    infos_.clear();
    store_.reset();
    mutex_.reset();
}

// A store that was lost comes back from its backup, which follows every store that isn't empty.
void WorkflowStore::syncBackup()
{
    // The backup is refreshed on opening and reloading, not on each commit, so it may lack the
    // latest changes. After a restore the stamp is taken anew, or the next lock would reload what
    // was just written.
    CDocDataStoreBase backup{storeSection, backupKey};
    if (!store_->isEmpty()) {
        backup.clear();
        backup.copyEntriesFrom(*store_);
        backup.save();
    } else if (!backup.isEmpty()) {
        store_->copyEntriesFrom(backup);
        store_->save();
        storeStamp_ = store_->getFileStamp();
    }
}

void WorkflowStore::waitForMutex()
{
    // Polls every 20 ms without a time limit. Where the mutex doesn't exist, it returns at once
    // and the work goes on unlocked.
    while (mutex_->exists() && !mutex_->tryLock())
        std::this_thread::sleep_for(std::chrono::milliseconds{20});
}

void WorkflowStore::lockStore()
{
    if (!mutex_ || !mutex_->exists())
        return;
    waitForMutex();
    // Only the outermost lock reloads, as a nested one would replace the records its caller is
    // working on. The count is raised first, so locks taken during the reload don't start another.
    if (locks_++ == 0 && store_ && store_->getFileStamp() != storeStamp_)
        reloadStore();
}

void WorkflowStore::unlockStore()
{
    if (mutex_ && mutex_->unlock())
        --locks_;
}

void WorkflowStore::commitStore()
{
    if (!canBeKept_ && !std::exchange(isFailureTold_, true))
        ShowAlertByCode(nullptr, IDS_SHAREDWF_WF_INITIALIZATION_FAIL);
    if (!store_)
        return;
    // What the person has removed must not come back from the backup.
    if (store_->isEmpty()) {
        CDocDataStoreBase backup{storeSection, backupKey};
        backup.clear();
        backup.save();
    }
    store_->save();
    // Who is told reads the store anew, and may commit in turn.
    const std::size_t stamp = store_->getFileStamp();
    // The new stamp is noted before publishing, so this write isn't taken for somebody else's. A
    // save that leaves the stamp unchanged isn't announced.
    if (std::exchange(storeStamp_, stamp) != stamp)
        PeluViewUserInterface.publishDataChange(
            "FormsPrefs"_atom, "SyncWorkflow", instanceId_.c_str(), true);
}

void WorkflowStore::onStoreWritten(
    Atom, const char*, const char* writer, std::uint32_t, void* store)
{
    // Taking the lock is enough to have the store read.
    if (static_cast<WorkflowStore*>(store)->instanceId_ != writer)
        WorkflowStoreLock{};
}

void WorkflowStore::reloadStore()
{
    if (!store_)
        return;
    // These infos hold records of the old contents, so pointers from getWorkflowInfo end here.
    infos_.clear();
    store_->reload();
    storeStamp_ = store_->getFileStamp();
    syncBackup();
    GetServerStores().areAttached = false;
    AttachWorkflowStores();
    notifyListeners(WorkflowEvent::changed, nullptr);
}

// Listeners

void WorkflowStore::addListener(WorkflowListener routine, void* clientData)
{
    // Routine and data together make a listener: the same pair is kept once, while the same
    // routine with other data is a second one.
    const std::pair listener{routine, clientData};
    if (std::ranges::find(listeners_, listener) == listeners_.end())
        listeners_.push_back(listener);
}

void WorkflowStore::removeListener(WorkflowListener routine, void* clientData)
{
    std::erase(listeners_, std::pair{routine, clientData});
}

void WorkflowStore::notifyListeners(WorkflowEvent event, const CAS::Text* workflowId)
{
    if (isUpdating_) {
        // The event and its id are dropped; endUpdate sends a single change without an id in their
        // place.
        notificationIsPending_ = true;
        return;
    }
    // Listeners come and go while they hear of the change; one that is gone hears nothing any more.
    for (const auto& listener : std::vector{listeners_})
        if (std::ranges::find(listeners_, listener) != listeners_.end())
            listener.first(event, workflowId, listener.second);
}

void WorkflowStore::beginUpdate()
{
    // This is a flag and no counter, so updates can't be nested: the first endUpdate ends them.
    isUpdating_ = true;
    notificationIsPending_ = false;
}

void WorkflowStore::endUpdate()
{
    // The flag must fall before the call, or notifyListeners would only mark the change as pending
    // again.
    isUpdating_ = false;
    if (std::exchange(notificationIsPending_, false))
        notifyListeners(WorkflowEvent::changed, nullptr);
}
