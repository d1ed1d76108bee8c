#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/manager/form_and_copy.h"
#include "forms/document/workflow/manager/host_procedures.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/tracker/forms_command.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace {

constexpr const char* storeSection = "Forms";
constexpr const char* storeKey = "AdhocWorkflow";
constexpr const char* backupKey = "AdhocWorkflowBackup";

CFormWorkFlowMgr* theManager = nullptr;

void OnTrackedDocumentSaved(PDDoc document, void*)
{
    if (const ViewDoc view = PeluView.findViewDoc(document))
        if (DocFormState* state = GetFormWorkFlowMgr()->getDocStateForView(view))
            state->onTrackedFormReopened();
}

void OnHostIsEnding(void*)
{
    GetFormWorkFlowMgr()->releaseAll();
}

template <class Entry> void changeManagerListeners(Entry entry)
{
    entry(HostNotification::didSaveDoc, extensionID,
        reinterpret_cast<void*>(hostCallback<OnTrackedDocumentSaved>()), nullptr);
    entry(HostNotification::willEndHost, extensionID,
        reinterpret_cast<void*>(hostCallback<OnHostIsEnding>()), nullptr);
}

}

CFormWorkFlowMgr::CFormWorkFlowMgr()
    : instanceId_{NewUniqueIdText().utf8()}
{
}

CFormWorkFlowMgr::~CFormWorkFlowMgr()
{
    changeManagerListeners(PeluView.unregisterNotification);
    PeluViewUserInterface.unsubscribeDataChange(
        "FormsPrefs"_atom, "SyncWorkflow", hostCallback<onStoreWritten>(), this);
    releaseAll();
}

bool CFormWorkFlowMgr::init()
{
    const std::int32_t error = tryHost([&] {
        changeManagerListeners(PeluView.registerNotification);
        OfferWorkflowProcedures();
        InstallFormsCommand();
        PeluViewUserInterface.subscribeDataChange(
            "FormsPrefs"_atom, "SyncWorkflow", hostCallback<onStoreWritten>(), true, this);
        mutex_ = std::make_unique<Mutex>("__Peluform::WorkflowInfoMutext__");
        waitForMutex();
        const std::int32_t storeError = tryHost([&] {
            store_ = std::make_unique<CDocDataStoreBase>(storeSection, storeKey);
            storeStamp_ = store_->getFileStamp();
            syncBackup();
        });
        mutex_->unlock();
        if (storeError)
            raiseHostError(storeError);
    });
    if (!error && mutex_->exists())
        return true;
    ShowAlertByCode(nullptr, IDS_SHAREDWF_WF_INITIALIZATION_FAIL);
    return false;
}

void CFormWorkFlowMgr::releaseAll()
{
    while (!documents_.empty())
        releaseDocStateForDocument(documents_.back()->getPDDoc());
    ReleaseServerStores();
    infos_.clear();
    store_.reset();
    mutex_.reset();
    ReleasePendingWorkflowDocs(false);
}

// A store that was lost comes back from its backup, which follows every store that isn't empty.
void CFormWorkFlowMgr::syncBackup()
{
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

void CFormWorkFlowMgr::waitForMutex()
{
    while (mutex_->exists() && !mutex_->tryLock())
        std::this_thread::sleep_for(std::chrono::milliseconds{20});
}

void CFormWorkFlowMgr::lockStore()
{
    if (!mutex_ || !mutex_->exists())
        return;
    waitForMutex();
    if (locks_++ == 0 && store_ && store_->getFileStamp() != storeStamp_)
        reloadStore();
}

void CFormWorkFlowMgr::unlockStore()
{
    if (mutex_ && mutex_->unlock())
        --locks_;
}

void CFormWorkFlowMgr::commitStore()
{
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
    if (std::exchange(storeStamp_, stamp) != stamp)
        PeluViewUserInterface.publishDataChange(
            "FormsPrefs"_atom, "SyncWorkflow", instanceId_.c_str(), true);
}

void CFormWorkFlowMgr::onStoreWritten(
    Atom, const char*, const char* writer, std::uint32_t, void* manager)
{
    // Taking the lock is enough to have the store read.
    if (static_cast<CFormWorkFlowMgr*>(manager)->instanceId_ != writer)
        WorkflowStoreLock{};
}

void CFormWorkFlowMgr::reloadStore()
{
    if (!store_)
        return;
    infos_.clear();
    store_->reload();
    storeStamp_ = store_->getFileStamp();
    syncBackup();
    storesAttached_ = false;
    attachWorkflowStores();
    notifyListeners(WorkflowEvent::changed, nullptr);
}

void CFormWorkFlowMgr::setTrackerPanelState(bool isShown)
{
    if (!isShown)
        return;
    RefreshInitiatedCounts();
    attachWorkflowStores();
    ListenToServers();
    for (const auto& [id, store] : GetServerStores().connected)
        store->beginRefresh(false);
}

void CFormWorkFlowMgr::addListener(WorkflowListener routine, void* clientData)
{
    const std::pair listener{routine, clientData};
    if (std::ranges::find(listeners_, listener) == listeners_.end())
        listeners_.push_back(listener);
}

void CFormWorkFlowMgr::removeListener(WorkflowListener routine, void* clientData)
{
    std::erase(listeners_, std::pair{routine, clientData});
}

void CFormWorkFlowMgr::notifyListeners(WorkflowEvent event, const CAS::Text* workflowId)
{
    if (isUpdating_) {
        notificationIsPending_ = true;
        return;
    }
    // Listeners come and go while they hear of the change; one that is gone hears nothing any more.
    for (const auto& listener : std::vector{listeners_})
        if (std::ranges::find(listeners_, listener) != listeners_.end())
            listener.first(event, workflowId, listener.second);
}

void CFormWorkFlowMgr::beginUpdate()
{
    isUpdating_ = true;
    notificationIsPending_ = false;
}

void CFormWorkFlowMgr::endUpdate()
{
    isUpdating_ = false;
    if (std::exchange(notificationIsPending_, false))
        notifyListeners(WorkflowEvent::changed, nullptr);
}

CFormWorkFlowMgr* GetFormWorkFlowMgr()
{
    if (!theManager) {
        theManager = new CFormWorkFlowMgr;
        theManager->init();
    }
    return theManager;
}

void DestroyFormWorkFlowMgr()
{
    delete std::exchange(theManager, nullptr);
}
