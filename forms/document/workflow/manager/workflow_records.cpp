/*
 * Finds, lists, ends and removes workflow records in the store, which keeps an entry for each
 * workflow id. One further entry, the global record, holds the number of workflows by server and
 * the folder names by role. The public changes take the WorkflowStoreLock, commit while it is held
 * and notify listeners after its release. The helpers createWorkflowRecord, getGlobalRecord,
 * countServerWorkflow and eraseRecord leave both lock and commit to their callers.
 */
#include "forms/document/workflow/workflow_store.h"

#include "forms/document/workflow/manager/sent_forms.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/store/doc_data_store.h"
#include "forms/util/files/file_names.h"
#include "forms/util/values/cab_entries.h"

namespace {

constexpr const char* globalRecordId = "__global__";

const char* foldersOfRole(int role)
{
    return role == CWorkflowInfo::initiated ? "initiatedFolders" : "receivedFolders";
}

CAS::Text textOfKey(const std::string& key)
{
    return CAS::Text::fromUTF8(DecodeNameChars(key));
}

}

// Gives an empty cab without a store or for an empty id, and doesn't create an entry for an
// unknown one.
CAS::Cab WorkflowStore::findWorkflowRecord(const CAS::Text& workflowId) const
{
    if (!store_ || workflowId.isEmpty())
        return {};
    return store_->findEntry({.id = workflowId.utf8()}).entry;
}

// An existing entry is returned as it is, so a caller who must know whether it is new has to ask
// findWorkflowRecord first.
CAS::Cab WorkflowStore::createWorkflowRecord(const CAS::Text& workflowId)
{
    return store_ ? store_->findOrCreateEntry({.id = workflowId.utf8()}) : CAS::Cab{};
}

CAS::Cab WorkflowStore::getGlobalRecord()
{
    return store_ ? store_->findOrCreateEntry({.id = globalRecordId}) : CAS::Cab{};
}

bool WorkflowStore::isOwnWorkflow(const CAS::Text& workflowId) const
{
    return findWorkflowRecord(workflowId).getInt("userRole", 0) == CWorkflowInfo::initiated;
}

// The store owns the info and hands out the same one until the record is erased, the store is
// closed or reloadStore clears infos_. Taking an outermost lock can reload, so the pointer must
// not be kept across one.
CWorkflowInfo* WorkflowStore::getWorkflowInfo(const CAS::Text& workflowId)
{
    CAS::Cab record = findWorkflowRecord(workflowId);
    if (!record.handle())
        return nullptr;
    std::unique_ptr<CWorkflowInfo>& info = infos_[workflowId.utf8()];
    if (!info)
        info = std::make_unique<CWorkflowInfo>(std::move(record));
    return info.get();
}

void WorkflowStore::visitAllWorkflows(const WorkflowVisitor& visitor) const
{
    if (store_)
        store_->visitEntries([&](const CAS::Cab& record) {
            const CAS::Text id = record.getText("workflowId");
            // Returning true lets the visit go on, so entries without a workflowId, such as the
            // global record, are passed over.
            return id.isEmpty() || visitor(id);
        });
}

void WorkflowStore::visitUpdatedWorkflows(const std::function<bool(CWorkflowInfo&)>& visitor) const
{
    if (store_)
        store_->visitEntries([&](CAS::Cab record) {
            // The info lives for this one call, so the visitor must not keep a reference to it.
            CWorkflowInfo info{std::move(record)};
            return info.getNumNewResponses() <= 0 || visitor(info);
        });
}

// Removing

void WorkflowStore::countServerWorkflow(const CAS::Text& workspaceURL, int change)
{
    const CAS::Text server = GetWorkflowServerName(workspaceURL);
    if (server.isEmpty())
        return;
    CAS::Cab global = getGlobalRecord();
    CAS::Cab counts = GetOrCreateCab(global, "serverWorkflowMap");
    const std::string key = EncodeNameChars(server.utf8());
    // A count that falls to zero or below loses its key: 1 with a change of -1 takes the server
    // out of the map.
    const std::int32_t count = counts.getInt(key, 0) + change;
    if (count > 0)
        counts.putInt(key, count);
    else
        counts.removeKey(key);
}

// Without dropping the cached info, a record created later under the same id would be read through
// the old one. There must be a store here, as store_ isn't tested.
void WorkflowStore::eraseRecord(const CAS::Text& workflowId)
{
    infos_.erase(workflowId.utf8());
    store_->removeEntry({.id = workflowId.utf8()});
    ForgetSentForm(workflowId);
}

// Returns false without a notification when the id has no record. The server count is settled
// before the erasing, because it needs the workspaceURL from the record.
bool WorkflowStore::endWorkflow(const CAS::Text& workflowId, bool deleteRecord)
{
    {
        const WorkflowStoreLock lock;
        const CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return false;
        if (record.getInt("state", CWorkflowInfo::active) != CWorkflowInfo::ended)
            countServerWorkflow(record.getText("workspaceURL"), -1);
        if (deleteRecord)
            eraseRecord(workflowId);
        commitStore();
    }
    notifyListeners(WorkflowEvent::removed, &workflowId);
    return true;
}

// The server count goes up whatever the state was, so this is meant for a workflow that has ended.
void WorkflowStore::resumeWorkflow(const CAS::Text& workflowId)
{
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        countServerWorkflow(record.getText("workspaceURL"), 1);
        record.putInt("state", CWorkflowInfo::active);
        commitStore();
    }
    notifyListeners(WorkflowEvent::changed, &workflowId);
}

// Returns true and tells the listeners even for an id without a record; false means that there is
// no store.
bool WorkflowStore::deleteWorkflowRecord(const CAS::Text& workflowId)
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

std::int32_t WorkflowStore::getServerWorkflowCount(const CAS::Text& serverName) const
{
    if (!store_ || serverName.isEmpty())
        return 0;
    return store_->findEntry({.id = globalRecordId})
        .entry.getCab("serverWorkflowMap")
        .getInt(EncodeNameChars(serverName.utf8()), 0);
}

// Folders

std::vector<CAS::Text> WorkflowStore::getFolders(int role) const
{
    std::vector<CAS::Text> folders;
    if (store_)
        for (const std::string& key : CollectCabKeys(store_->findEntry({.id = globalRecordId})
                                                         .entry.getCab(foldersOfRole(role))
                                                         .handle()))
            folders.push_back(textOfKey(key));
    return folders;
}

// The encoded name is the key, and the value 1 only marks it as present. A name already there
// gives false and no commit, but listeners hear of a change either way.
bool WorkflowStore::addFolder(int role, const CAS::Text& name)
{
    if (!store_)
        return false;
    bool isNew = false;
    {
        const WorkflowStoreLock lock;
        CAS::Cab global = getGlobalRecord();
        CAS::Cab folders = GetOrCreateCab(global, foldersOfRole(role));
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

// Deletes the folder together with the workflows of that role whose trackerFolder matches the name
// exactly. A workflow of the other role stays, even in a folder of the same name.
bool WorkflowStore::removeFolder(int role, const CAS::Text& name)
{
    if (!store_)
        return false;
    bool wasThere = false;
    {
        const WorkflowStoreLock lock;
        CAS::Cab global = getGlobalRecord();
        CAS::Cab folders = GetOrCreateCab(global, foldersOfRole(role));
        const std::string key = EncodeNameChars(name.utf8());
        wasThere = folders.hasKey(key);
        if (wasThere) {
            // The ids are collected first and erased afterwards, since erasing would change the
            // entries while they are being visited.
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
