#include "forms/document/scripts/above/workflow.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/tracker/workflow_info_object.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/feat_hft.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>

// `FormWorkflow`, through which the tracker's pages read the workflows and file them in folders.
// The console may do the same, and no document.

namespace {

CAS::Text textOf(const FormString& text)
{
    return text.toText();
}

// Categories are the feeds. No role for any other.
std::optional<CWorkflowInfo::Role> roleOf(const FormString& category)
{
    const std::string feed = textOf(category).utf8();
    if (feed == TrackerURN::myForms)
        return CWorkflowInfo::initiated;
    if (feed == TrackerURN::participantForms)
        return CWorkflowInfo::received;
    return std::nullopt;
}

CWorkflowInfo* findWorkflow(const FormString& id)
{
    return GetWorkflowStore().getWorkflowInfo(textOf(id));
}

void getFormWorkflowInfo(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString id;
    call.parse({{"cFormWorkflowID", id}});
    if (!findWorkflow(id))
        return;
    const ScriptObject info = NewFormWorkflowInfoObject(call.context(), textOf(id));
    if (!info)
        FailScriptCall(ScriptError::wrongType);
    call.answer(info);
}

void haveFormWorkflows(ScriptCall& call)
{
    call.requireBatchOrConsole();
    bool found = false;
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
        const CWorkflowInfo* workflow = GetWorkflowStore().getWorkflowInfo(id);
        found = workflow && !workflow->isOnlineServiceWorkflow();
        return !found;
    });
    call.answer(found);
}

void getNumberOfFormWorkflowsOnServer(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString server;
    call.parse({{"cServer", server}});
    if (server.isBlank())
        FailScriptCall(ScriptError::refusedArgument);
    call.answer(GetWorkflowStore().getServerWorkflowCount(textOf(server)));
}

void getFormWorkflowError(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString id;
    call.parse({{"cWorkflowID", id}});
    CWorkflowInfo* workflow = findWorkflow(id);
    const auto server = workflow ? workflow->getServerInfo() : std::nullopt;
    call.answer(
        server ? FormString::fromText(server->error.handle()) : FormString("", FormString::detect));
}

void getFormWorkflowFolders(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString category;
    call.parse({{"cCategory", category}});
    if (!category)
        FailScriptCall(ScriptError::refusedArgument);
    std::vector<FormString> folders;
    if (const auto role = roleOf(category))
        for (const CAS::Text& folder : GetWorkflowStore().getFolders(*role))
            folders.push_back(FormString::fromText(folder.handle()));
    call.answer(folders);
}

// Without a folder the workflows leave theirs.
void fileWorkflows(const std::vector<CAS::Text>& ids, const CAS::Text& folder)
{
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        for (const CAS::Text& id : ids)
            if (CAS::Cab record = workflows.findWorkflowRecord(id); record.handle())
                record.putText("trackerFolder", folder);
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, ids.size() == 1 ? &ids.front() : nullptr);
}

void setFormWorkflowFolder(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString category, id, folder;
    call.parse({{"cCategory", category}, {"cDocID", id}, {"cFolder", folder}});
    if (!findWorkflow(id))
        FailScriptCall(ScriptError::refusedArgument);
    fileWorkflows({textOf(id)}, textOf(folder));
}

void setFormFolderForMultipleForms(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString category, folder;
    ScriptObject list = nullptr;
    call.parse({{"cCategory", category}, {"oDocIDs", list}, {"cFolder", folder}});
    if (!list)
        return;
    std::vector<CAS::Text> ids;
    ForEachScriptElement(list, [&](ScriptValue element) {
        if (ESHFT.getValueType(element) == ScriptType::string)
            ids.push_back(textOf(ScriptValueToText(element)));
    });
    if (!ids.empty())
        fileWorkflows(ids, textOf(folder));
}

struct Folder {
    std::optional<CWorkflowInfo::Role> role;
    CAS::Text name;
};
Folder parseFolder(const ScriptCall& call)
{
    FormString category, folder;
    call.parse({{"cCategory", category}, {"cFolder", folder}});
    if (!category || folder.isBlank())
        FailScriptCall(ScriptError::refusedArgument);
    return {roleOf(category), textOf(folder)};
}

// Scripts that set up the tracker before any document is there may add folders, too.
void addFormWorkflowFolder(ScriptCall& call)
{
    const ScriptObject target = ESHFT.getCurrentTargetObject();
    if ((target && ESHFT.getObjectDoc(target)) || ESHFT.getObjectDoc(call.object()))
        call.requireBatchOrConsole();
    const Folder folder = parseFolder(call);
    if (folder.role)
        GetWorkflowStore().addFolder(*folder.role, folder.name);
}

// False when one of them goes on, and stays in its folder.
bool removeCollectionsIn(const CAS::Text& folder)
{
    std::vector<CAS::Text> ids;
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
        const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(id);
        if (record.getInt("userRole", 0) == CWorkflowInfo::initiated
            && record.getText("trackerFolder").compare(folder) == 0)
            ids.push_back(id);
        return true;
    });
    return std::ranges::count_if(ids, RemoveCollection) == std::ssize(ids);
}

void removeFormWorkflowFolder(ScriptCall& call)
{
    call.requireBatchOrConsole();
    const Folder folder = parseFolder(call);
    call.answer(true);
    if (!folder.role)
        return;
    GetWorkflowStore().beginUpdate();
    if (*folder.role == CWorkflowInfo::received || removeCollectionsIn(folder.name))
        GetWorkflowStore().removeFolder(*folder.role, folder.name);
    GetWorkflowStore().endUpdate();
}

void unregisterFormsWorkflow(ScriptCall& call)
{
    call.requireBatchOrConsole();
    FormString id;
    call.parse({{"cFormWorkflowID", id}});
    const CWorkflowInfo* workflow = findWorkflow(id);
    call.answer(workflow != nullptr);
    if (!workflow)
        return;
    if (workflow->getUserRole() == CWorkflowInfo::initiated)
        RemoveCollection(textOf(id));
    else
        GetWorkflowStore().deleteWorkflowRecord(textOf(id));
}

void removeMultipleSelectedFormWorkflowsInTracker(ScriptCall& call)
{
    call.requireBatchOrConsole();
    call.answer(true);
    GetWorkflowStore().beginUpdate();
    if (SOAP)
        SOAP.removeSelectedTrackerItems();
    GetWorkflowStore().endUpdate();
}

void getAggregateFormWorkflowInfo(ScriptCall& call)
{
    call.requireBatchOrConsole();
    const ScriptObject info = NewAggregateFormWorkflowObject(call.context());
    if (!info)
        FailScriptCall(ScriptError::wrongType);
    call.answer(info);
}

template <CWorkflowInfo::Role role> void listWorkflows(ScriptCall& call)
{
    call.requireBatchOrConsole();
    if (!FeatHFT || !FeatHFT.queryFeature())
        FailScriptCall(ScriptError::notAllowed);
    std::vector<FormString> ids;
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
        const CWorkflowInfo* workflow = GetWorkflowStore().getWorkflowInfo(id);
        if (workflow && workflow->getUserRole() == role && !workflow->isOnlineServiceWorkflow())
            ids.push_back(FormString::fromText(id.handle()));
        return true;
    });
    call.answer(ids);
}

const ScriptMember members[] = {
    Method<getFormWorkflowInfo>("getFormWorkflowInfo"),
    ReadOnly<haveFormWorkflows>("haveFormWorkflows"),
    Method<getNumberOfFormWorkflowsOnServer>("getNumberOfFormWorkflowsOnServer"),
    Method<getFormWorkflowError>("getFormWorkflowError"),
    Method<getFormWorkflowFolders>("getFormWorkflowFolders"),
    Method<setFormWorkflowFolder>("setFormWorkflowFolder"),
    Method<setFormFolderForMultipleForms>("setFormFolderForMultipleForms"),
    Method<addFormWorkflowFolder>("addFormWorkflowFolder"),
    Method<removeFormWorkflowFolder>("removeFormWorkflowFolder"),
    Method<unregisterFormsWorkflow>("unregisterFormsWorkflow"),
    Method<removeMultipleSelectedFormWorkflowsInTracker>(
        "removeMultipleSelectedFormWorkflowsInTracker"),
    Method<getAggregateFormWorkflowInfo>("getAggregateFormWorkflowInfo"),
};
const ScriptMember listMembers[] = {
    Method<listWorkflows<CWorkflowInfo::initiated>>("getListOfDistributedWorkflows"),
    Method<listWorkflows<CWorkflowInfo::received>>("getListOfParticipatedWorkflows"),
};

}

bool InstallFormWorkflowObject(ScriptContext context)
{
    constexpr const char* name = "FormWorkflow";
    const ScriptObject global = ESHFT.getGlobalObject(context);
    ScriptObject object = ESHFT.getNamedProperty(global, name);
    if (!object) {
        object = ESHFT.newObjectOfClass(context, true, name, nullptr);
        ESHFT.setProperty(global, ESHFT.newStringValue(context, true, name),
            ESHFT.newObjectValue(context, true, object));
    }
    ESHFT.setPropertyFlag(global, name, true);
    ESHFT.setPropertyOption(global, name, true);
    DefineScriptMembers(object, members);
    if (FeatHFT)
        DefineScriptMembers(object, listMembers);
    ESHFT.setPropertyFlag(object, "haveFormWorkflows", true);
    return true;
}
