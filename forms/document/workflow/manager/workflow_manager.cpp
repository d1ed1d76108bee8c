/*
 * Keeps the one manager object that owns the open documents and the workflow store, and creates it
 * when either is first asked for. Creation registers the host listeners, then adds the procedures
 * and the command, and opens the store last. When the host announces its end, the contents are
 * released but the object stays. DestroyFormWorkFlowMgr deletes it, and a later request creates a
 * new one.
 */
#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/manager/form_and_copy.h"
#include "forms/document/workflow/manager/host_procedures.h"
#include "forms/document/workflow/manager/servers/server_stores.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/tracker/forms_command.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

namespace {

class CFormWorkFlowMgr {
public:
    CFormWorkFlowMgr() = default;
    ~CFormWorkFlowMgr();
    CFormWorkFlowMgr(const CFormWorkFlowMgr&) = delete;
    CFormWorkFlowMgr& operator=(const CFormWorkFlowMgr&) = delete;

    void init();
    void releaseAll(); // the manager stays, and knows no record any more

    OpenDocuments documents;
    WorkflowStore store;
};

CFormWorkFlowMgr* theManager = nullptr;

// What init calls may ask for the manager in turn.
CFormWorkFlowMgr& getManager()
{
    if (!theManager) {
        // The pointer is set before init runs. Were this work done in the constructor, a nested
        // request would still find null and create a second manager.
        theManager = new CFormWorkFlowMgr;
        theManager->init();
    }
    return *theManager;
}

void OnTrackedDocumentSaved(PDDoc document, void*)
{
    // Documents are saved for many reasons; one without a view, or whose view has no form state,
    // is ignored.
    if (const ViewDoc view = PeluView.findViewDoc(document))
        if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
            state->onTrackedFormReopened();
}

void OnHostIsEnding(void*)
{
    getManager().releaseAll();
}

// Registering and unregistering go through this one list, so both pass the same callbacks and data
// and can't drift apart.
template <class Entry> void changeManagerListeners(Entry entry)
{
    entry(
        HostNotification::didSaveDoc, extensionID, hostCallback<OnTrackedDocumentSaved>(), nullptr);
    entry(HostNotification::willEndHost, extensionID, hostCallback<OnHostIsEnding>(), nullptr);
}

CFormWorkFlowMgr::~CFormWorkFlowMgr()
{
    // The listeners go first, so that the host can't call back into a manager that is being taken
    // down.
    changeManagerListeners(PeluView.unregisterNotification);
    releaseAll();
}

void CFormWorkFlowMgr::init()
{
    // A step that fails ends the rest of the setup, but the manager remains and is returned to the
    // caller.
    tryHost([&] {
        changeManagerListeners(PeluView.registerNotification);
        OfferWorkflowProcedures();
        InstallFormsCommand();
        store.open();
    });
}

// Can run twice, once when the host ends and again in the destructor, so each step must bear a
// second call.
void CFormWorkFlowMgr::releaseAll()
{
    documents.releaseAll();
    ReleaseServerStores();
    store.close();
    ReleasePendingWorkflowDocs(false);
}

}

OpenDocuments& GetOpenDocuments()
{
    return getManager().documents;
}

WorkflowStore& GetWorkflowStore()
{
    return getManager().store;
}

void DestroyFormWorkFlowMgr()
{
    // The pointer is cleared before the delete. Calling this without a manager, or twice, deletes
    // null, which does nothing.
    delete std::exchange(theManager, nullptr);
}
