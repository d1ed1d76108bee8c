#include "forms/document/workflow/tracker/forms_command.h"

#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/workflow_manager.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/handlers.h"
#include "pellumo/api/pd_model.h"

#include <strings.h>

namespace {

constexpr const char* paramsKey = "Params";

CFormWorkFlowMgr& manager()
{
    return *GetFormWorkFlowMgr();
}

CommandStatus doneOr(CommandStatus otherwise, bool isDone)
{
    return isDone ? CommandStatus::done : otherwise;
}

CommandStatus EndDataCollection(const CAS::Text& workflowId)
{
    const DocFormState* dataSet = manager().findOpenDocState(workflowId, WorkflowState::dataSet);
    if (!dataSet) {
        ShowAlertByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_RESP_NOT_OPEN);
        return CommandStatus::cancelled;
    }
    const PDDoc document = dataSet->getPDDoc();
    if (AskWithTwoButtonsByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_RESP_OPEN, IDS_STOP_BUTTON,
            IDS_CANCEL_BUTTON, questionIcon)
        != 1)
        return CommandStatus::cancelled;
    constexpr std::uint32_t needsSaving = 2, whole = 0x21;
    const std::int32_t error = tryHost([&] {
        if (!(PDModel.getDocFlags(document) & (docModified | needsSaving)))
            return;
        CAS::Path path;
        path.fromFile(PDModel.getDocFile(document));
        PDModel.saveDoc(document, whole, path.handle(), path.fileSystem());
    });
    if (error) {
        ShowAlertByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_ERROR);
        return CommandStatus::cancelled;
    }
    if (!manager().closeOnlineServiceWorkflow(workflowId))
        return CommandStatus::failed;
    constexpr auto informationIcon = static_cast<AlertIcon>(3);
    ShowAlertOnceByCode(
        nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_DONE, nullptr, false, informationIcon);
    return CommandStatus::done;
}

CommandStatus DeleteDistributedWorkflow(const CAS::Text& workflowId)
{
    CAS::Cab record = manager().findWorkflowRecord(workflowId);
    if (!record.handle())
        return CommandStatus::done;
    const UIStringId question = GetWorkflowType(record) == WorkflowType::email
        ? IDS_SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED_EMAIL
        : IDS_SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED;
    if (!manager().confirmWorkflowDeletion(workflowId, question))
        return CommandStatus::cancelled;
    return doneOr(CommandStatus::failed, manager().removeWorkflow(workflowId, true));
}

CommandStatus RemoveReceivedWorkflow(const CAS::Text& workflowId)
{
    if (!manager().confirmWorkflowDeletion(workflowId, IDS_SHAREDWF_ASK_DEL_WORKFLOW_RECEIVED))
        return CommandStatus::cancelled;
    return doneOr(CommandStatus::failed, manager().deleteWorkflowRecord(workflowId));
}

CommandStatus openResponses(const CAS::Text& workflowId)
{
    switch (manager().openDataSet(workflowId)) {
    case CFormWorkFlowMgr::OpenResult::opened:
        return CommandStatus::done;
    case CFormWorkFlowMgr::OpenResult::cancelled:
        return CommandStatus::cancelled;
    default:
        return CommandStatus::failed;
    }
}

// What is done with a workflow that exists no more is the manager's matter.
struct Action {
    const char* name;
    CommandStatus (*run)(const CAS::Text& workflowId);
};

template <bool (CFormWorkFlowMgr::*operation)(const CAS::Text&),
    CommandStatus otherwise = CommandStatus::failed>
CommandStatus ask(const CAS::Text& workflowId)
{
    return doneOr(otherwise, (manager().*operation)(workflowId));
}

template <bool toEveryone> CommandStatus remind(const CAS::Text& workflowId)
{
    return doneOr(CommandStatus::failed, manager().sendReminder(workflowId, toEveryone));
}

constexpr Action actions[] = {
    {"end", EndDataCollection},
    {"restart", ask<&CFormWorkFlowMgr::refreshWorkflow>},
    {"delete", DeleteDistributedWorkflow},
    {"removeForm", RemoveReceivedWorkflow},
    {"openForm", ask<&CFormWorkFlowMgr::openWorkflowForm>},
    {"openResponses", openResponses},
    {"emailAll", remind<true>},
    {"emailNonRespondents", remind<false>},
    {"invite", ask<&CFormWorkFlowMgr::inviteRecipients>},
    {"emailInitiator", ask<&CFormWorkFlowMgr::emailInitiator>},
    {"changeResponsesLocation", ask<&CFormWorkFlowMgr::moveDataSet, CommandStatus::cancelled>},
};

CommandStatus FormsWork(HostCommand command)
{
    const CAS::Cab parameters = CAS::Cab::create();
    getCommandParams(command, parameters.handle());
    const std::string action = parameters.getText("action").utf8();
    const auto isAction = [&](const char* name) { return !strcasecmp(action.c_str(), name); };
    if (isAction("createForm")) {
        RunCreateFormWizard();
        return CommandStatus::done;
    }
    if (isAction("distributeForm")) {
        StartDistribution(nullptr, true);
        return CommandStatus::done;
    }
    const CAS::Text workflowId = parameters.getText("workflow");
    if (workflowId.isEmpty())
        return CommandStatus::failed;
    if (isAction("selectData")) {
        const CAS::Text recipient = parameters.getText("recipient");
        return recipient.isEmpty()
            ? CommandStatus::failed
            : doneOr(CommandStatus::cancelled, manager().showRespondentData(workflowId, recipient));
    }
    for (const Action& each : actions)
        if (isAction(each.name))
            return each.run(workflowId);
    return CommandStatus::failed;
}

bool FormsInitialize(Atom)
{
    return true;
}

void FormsRegisterCommands(Atom name)
{
    if (name == "Forms"_atom && !PeluView.findCommand(name))
        PeluView.registerCommand(PeluView.newCommand(name));
}

CommandStatus FormsSetParams(HostCommand command, HostCab parameters)
{
    PeluView.putCommandCab(command, paramsKey, CAS::Cab::copyFrom(parameters).release());
    PeluView.putCommandCab(command, "ParamsDesc", nullptr);
    return CommandStatus::ready;
}

void FormsGetParams(HostCommand command, HostCab parameters)
{
    ASExtra.clearCab(parameters);
    ASExtra.copyCabInto(parameters, PeluView.getCommandCab(command, paramsKey, true));
}

void FormsGetProps(HostCommand, HostCab properties)
{
    CAS::Cab own = CAS::Cab::borrow(properties);
    for (const char* key : {"CanBatch", "CanShowDialog", "CanDescribeParams"})
        own.putBool(key, false);
    own.putBool("IsURLCommand", true);
}

template <CommandStatus status> CommandStatus answerAlways(HostCommand)
{
    return status;
}

}

void InstallFormsCommand()
{
    static const CommandHandler handler{.initialize = hostCallback<FormsInitialize>(),
        .registerCommands = hostCallback<FormsRegisterCommands>(),
        .setParams = hostCallback<FormsSetParams>(),
        .getParams = hostCallback<FormsGetParams>(),
        .getProps = hostCallback<FormsGetProps>(),
        .showDialog = hostCallback<answerAlways<CommandStatus::failed>>(),
        .work = hostCallback<FormsWork>(),
        .cancel = hostCallback<answerAlways<CommandStatus::cancelled>>(),
        .reset = hostCallback<answerAlways<CommandStatus::ready>>()};
    if (static bool isInstalled = false; !std::exchange(isInstalled, true))
        PeluView.registerCommandHandler("Forms"_atom, &handler);
}
