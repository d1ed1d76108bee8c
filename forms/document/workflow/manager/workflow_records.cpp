#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr const char* globalRecordId = "__global__";

const char* foldersOfRole(int role)
{
    return role == CWorkflowInfo::initiated ? "initiatedFolders" : "receivedFolders";
}

// Worked on in place; made when it is missing.
CAS::Cab getOrCreateCab(CAS::Cab& cabinet, const char* key)
{
    if (!cabinet.getCab(key).handle())
        cabinet.putCab(key, CAS::Cab::create());
    return cabinet.getCab(key);
}

// The file says so, too, unless it waits for other changes to be saved.
void markAsEnded(DocFormState& dataSet)
{
    constexpr std::uint32_t needsSaving = 2, whole = 0x21;
    const PDDoc document = dataSet.getPDDoc();
    const bool isSaved = !(PDModel.getDocFlags(document) & (docModified | needsSaving));
    dataSet.setWorkflowInt("dataCollectionState", CWorkflowInfo::ended);
    if (!isSaved)
        return;
    CAS::Path path;
    path.fromFile(PDModel.getDocFile(document));
    tryHost([&] { PDModel.saveDoc(document, whole, path.handle(), path.fileSystem()); });
}

CAS::Text textOfKey(const std::string& key)
{
    CAS::Text text;
    text.setFromUTF8(DecodeNameChars(key));
    return text;
}

}

CAS::Cab CFormWorkFlowMgr::findWorkflowRecord(const CAS::Text& workflowId) const
{
    if (!store_ || workflowId.isEmpty())
        return {};
    return store_->findEntry({.id = workflowId.utf8()}).entry;
}

CAS::Cab CFormWorkFlowMgr::createWorkflowRecord(const CAS::Text& workflowId)
{
    return store_ ? store_->findOrCreateEntry({.id = workflowId.utf8()}) : CAS::Cab{};
}

CAS::Cab CFormWorkFlowMgr::getGlobalRecord()
{
    return store_ ? store_->findOrCreateEntry({.id = globalRecordId}) : CAS::Cab{};
}

bool CFormWorkFlowMgr::isOwnWorkflow(const CAS::Text& workflowId) const
{
    return findWorkflowRecord(workflowId).getInt("userRole", 0) == CWorkflowInfo::initiated;
}

bool CFormWorkFlowMgr::isWorkflowRecordActive(PDDoc document)
{
    const DocFormState* state = getDocStateForDocument(document);
    if (!state || state->getWorkflowType() == WorkflowType::email)
        return false;
    const CAS::Cab record = findWorkflowRecord(state->getWorkflowText("workflowId"));
    return record.handle() && record.getInt("state", CWorkflowInfo::active) != CWorkflowInfo::ended;
}

CWorkflowInfo* CFormWorkFlowMgr::getWorkflowInfo(const CAS::Text& workflowId)
{
    CAS::Cab record = findWorkflowRecord(workflowId);
    if (!record.handle())
        return nullptr;
    std::unique_ptr<CWorkflowInfo>& info = infos_[workflowId.utf8()];
    if (!info)
        info = std::make_unique<CWorkflowInfo>(std::move(record));
    return info.get();
}

void CFormWorkFlowMgr::visitAllWorkflows(const WorkflowVisitor& visitor) const
{
    if (store_)
        store_->visitEntries([&](const CAS::Cab& record) {
            const CAS::Text id = record.getText("workflowId");
            return id.isEmpty() || visitor(id);
        });
}

void CFormWorkFlowMgr::visitUpdatedWorkflows(
    const std::function<bool(CWorkflowInfo&)>& visitor) const
{
    if (store_)
        store_->visitEntries([&](CAS::Cab record) {
            CWorkflowInfo info{std::move(record)};
            return info.getNumNewResponses() <= 0 || visitor(info);
        });
}

// Removing

void CFormWorkFlowMgr::countServerWorkflow(const CAS::Text& workspaceURL, int change)
{
    const CAS::Text server = GetWorkflowServerName(workspaceURL);
    if (server.isEmpty())
        return;
    CAS::Cab global = getGlobalRecord();
    CAS::Cab counts = getOrCreateCab(global, "serverWorkflowMap");
    const std::string key = EncodeNameChars(server.utf8());
    const std::int32_t count = counts.getInt(key, 0) + change;
    if (count > 0)
        counts.putInt(key, count);
    else
        counts.removeKey(key);
}

void CFormWorkFlowMgr::eraseRecord(const CAS::Text& workflowId)
{
    infos_.erase(workflowId.utf8());
    store_->removeEntry({.id = workflowId.utf8()});
}

bool CFormWorkFlowMgr::removeWorkflow(const CAS::Text& workflowId, bool deleteRecord)
{
    attachWorkflowStores();
    const CAS::Text form = findWorkflowRecord(workflowId).getText("formFileName");
    // What is on a server that has gone for ever can still be forgotten.
    if (!EndWorkflowOnServer(workflowId, deleteRecord)) {
        CAS::Text message = MakeUIStringText(IDS_ERROR_FAIL_DELETE_WORKFLOW);
        message.replaceCString(
            "%1", form.isEmpty() ? MakeUIStringText(IDS_SHAREDWF_UNKNOWN_FILE) : form);
        ShowAlertWithType(nullptr, message, true);
        if (!deleteRecord)
            return false;
    }
    {
        const WorkflowStoreLock lock;
        const CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return false;
        countServerWorkflow(record.getText("workspaceURL"), -1);
        if (deleteRecord)
            eraseRecord(workflowId);
        commitStore();
    }
    notifyListeners(WorkflowEvent::removed, &workflowId);
    return true;
}

bool CFormWorkFlowMgr::deleteWorkflowRecord(const CAS::Text& workflowId)
{
    if (!store_)
        return false;
    {
        const WorkflowStoreLock lock;
        eraseRecord(workflowId);
        commitStore();
    }
    notifyListeners(WorkflowEvent::removed, &workflowId);
    return true;
}

bool CFormWorkFlowMgr::closeOnlineServiceWorkflow(const CAS::Text& workflowId)
{
    // What people have returned must not go with the server's folder.
    if (!CollectLastResponses(workflowId) || !removeWorkflow(workflowId, false))
        return false;
    const WorkflowStoreLock lock;
    CAS::Cab record = findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    record.putInt("state", CWorkflowInfo::ended);
    commitStore();
    if (DocFormState* dataSet = findOpenDocState(workflowId, WorkflowState::dataSet))
        markAsEnded(*dataSet);
    return true;
}

std::int32_t CFormWorkFlowMgr::getServerWorkflowCount(const CAS::Text& serverName)
{
    if (!store_ || serverName.isEmpty())
        return 0;
    return store_->findEntry({.id = globalRecordId})
        .entry.getCab("serverWorkflowMap")
        .getInt(EncodeNameChars(serverName.utf8()), 0);
}

// Folders

std::vector<CAS::Text> CFormWorkFlowMgr::getFolders(int role)
{
    std::vector<CAS::Text> folders;
    if (store_)
        for (const std::string& key : CollectCabKeys(store_->findEntry({.id = globalRecordId})
                                                         .entry.getCab(foldersOfRole(role))
                                                         .handle()))
            folders.push_back(textOfKey(key));
    return folders;
}

bool CFormWorkFlowMgr::addFolder(int role, const CAS::Text& name)
{
    if (!store_)
        return false;
    bool isNew = false;
    {
        const WorkflowStoreLock lock;
        CAS::Cab global = getGlobalRecord();
        CAS::Cab folders = getOrCreateCab(global, foldersOfRole(role));
        const std::string key = EncodeNameChars(name.utf8());
        isNew = !folders.hasKey(key);
        if (isNew) {
            folders.putInt(key, 1);
            commitStore();
        }
    }
    notifyListeners(WorkflowEvent::changed, nullptr);
    return isNew;
}

bool CFormWorkFlowMgr::removeFolder(int role, const CAS::Text& name)
{
    if (!store_)
        return false;
    bool wasThere = false;
    {
        const WorkflowStoreLock lock;
        CAS::Cab global = getGlobalRecord();
        CAS::Cab folders = getOrCreateCab(global, foldersOfRole(role));
        const std::string key = EncodeNameChars(name.utf8());
        wasThere = folders.hasKey(key);
        if (wasThere) {
            std::vector<CAS::Text> workflows;
            store_->visitEntries([&](const CAS::Cab& record) {
                if (record.getInt("userRole", 0) == role
                    && record.getText("trackerFolder").compare(name) == 0)
                    workflows.push_back(record.getText("workflowId"));
                return true;
            });
            folders.removeKey(key);
            for (const CAS::Text& workflow : workflows) {
                countServerWorkflow(findWorkflowRecord(workflow).getText("workspaceURL"), -1);
                eraseRecord(workflow);
            }
            commitStore();
        }
    }
    notifyListeners(WorkflowEvent::changed, nullptr);
    return wasThere;
}
