/*
 * Carries out the actions that the tracker's links ask for. The viewer calls the handler that
 * InstallFormsCommand registers: FormsSetParams keeps a copy of the parameters at the command, and
 * FormsWork takes the action and the workflow's id from them. Actions that need no workflow, or a
 * recipient as well, are handled there; the others are looked up in the table actions. Each
 * outcome becomes a CommandStatus, so the caller can tell what was done from what was cancelled or
 * failed.
 */
#include "forms/document/workflow/tracker/forms_command.h"

#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/distribution/distribution.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_actions.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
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

// The first argument is the answer for false: doneOr(cancelled, false) is cancelled.
CommandStatus doneOr(CommandStatus otherwise, bool isDone)
{
    return isDone ? CommandStatus::done : otherwise;
}

// Works only while the data set is open, since the document found here is the one to be saved. The
// steps run from what can still be called off to what can't: the question, then saving, then
// closing. If the person declines or saving fails, the collection goes on.
CommandStatus EndDataCollection(const CAS::Text& workflowId)
{
    const DocFormState* dataSet
        = GetOpenDocuments().findOpenDocState(workflowId, WorkflowState::dataSet);
    if (!dataSet) {
        ShowAlertByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_RESP_NOT_OPEN);
        return CommandStatus::cancelled;
    }
    const PDDoc document = dataSet->getPDDoc();
    // Button 1 is Stop; any other answer leaves everything as it was.
    if (AskWithTwoButtonsByCode(nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_RESP_OPEN, IDS_STOP_BUTTON,
            IDS_CANCEL_BUTTON, questionIcon)
        != 1)
        return CommandStatus::cancelled;
    constexpr std::uint32_t needsSaving = 2, whole = 0x21;
    // An error that the host raises while saving comes back as a number other than 0. A document
    // without changes leaves the lambda early, which counts as success.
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
    if (!CloseOnlineServiceWorkflow(workflowId))
        return CommandStatus::failed;
    constexpr auto informationIcon = static_cast<AlertIcon>(3);
    ShowAlertOnceByCode(
        nullptr, IDS_SHAREDWF_ASK_END_WORKFLOW_DONE, nullptr, false, informationIcon);
    return CommandStatus::done;
}

// A workflow without a record counts as deleted, so a link that is followed a second time answers
// done and asks nothing. The record is also needed to choose the question, which differs for forms
// sent by mail.
CommandStatus DeleteDistributedWorkflow(const CAS::Text& workflowId)
{
    CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return CommandStatus::done;
    const UIStringId question = GetWorkflowType(record) == WorkflowType::email
        ? IDS_SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED_EMAIL
        : IDS_SHAREDWF_ASK_DEL_WORKFLOW_DISTRIBUTED;
    if (!ConfirmWorkflowDeletion(workflowId, question))
        return CommandStatus::cancelled;
    return doneOr(CommandStatus::failed, RemoveCollection(workflowId));
}

// Only the record goes here, whereas a distributed form has a collection that RemoveCollection
// must take away. The record isn't looked up first.
CommandStatus RemoveReceivedWorkflow(const CAS::Text& workflowId)
{
    if (!ConfirmWorkflowDeletion(workflowId, IDS_SHAREDWF_ASK_DEL_WORKFLOW_RECEIVED))
        return CommandStatus::cancelled;
    return doneOr(CommandStatus::failed, GetWorkflowStore().deleteWorkflowRecord(workflowId));
}

// This has three outcomes, so it can't go through ask, which knows only true and false.
CommandStatus openResponses(const CAS::Text& workflowId)
{
    switch (OpenWorkflowDataSet(workflowId)) {
    case OpenResult::opened:
        return CommandStatus::done;
    case OpenResult::cancelled:
        return CommandStatus::cancelled;
    default:
        return CommandStatus::failed;
    }
}

// The templates below bring operations with other results or arguments into the form of run, so
// that the table can hold plain function pointers.
struct Action {
    const char* name;
    CommandStatus (*run)(const CAS::Text& workflowId);
};

// The operation is a template argument, so each use is a function of its own that fits
// Action::run. An operation whose false means that the person declined names cancelled as the
// second argument.
template <bool (*operation)(const CAS::Text&), CommandStatus otherwise = CommandStatus::failed>
CommandStatus ask(const CAS::Text& workflowId)
{
    return doneOr(otherwise, operation(workflowId));
}

// With false the reminder goes only to those who haven't answered, as the table's names say.
template <bool toEveryone> CommandStatus remind(const CAS::Text& workflowId)
{
    return doneOr(CommandStatus::failed, SendReminder(workflowId, toEveryone));
}

// Each function here may count on an id that isn't empty, because FormsWork checks it first. That
// a workflow with this id exists isn't checked, so it is for the functions to deal with an unknown
// one.
constexpr Action actions[] = {
    {"end", EndDataCollection},
    {"restart", ask<RefreshWorkflow>},
    {"delete", DeleteDistributedWorkflow},
    {"removeForm", RemoveReceivedWorkflow},
    {"openForm", ask<OpenWorkflowForm>},
    {"openResponses", openResponses},
    {"emailAll", remind<true>},
    {"emailNonRespondents", remind<false>},
    {"invite", ask<InviteRecipients>},
    {"emailInitiator", ask<EmailInitiator>},
    {"changeResponsesLocation", ask<MoveWorkflowDataSet, CommandStatus::cancelled>},
};

// The order of the checks matters: creating and distributing come before the id is asked for, as
// there is no workflow yet. Everything after that fails without an id, for example
// "action=openForm" alone.
CommandStatus FormsWork(HostCommand command)
{
    const CAS::Cab parameters = CAS::Cab::create();
    getCommandParams(command, parameters.handle());
    const std::string action = parameters.getText("action").utf8();
    // strcasecmp gives 0 for equal names, hence the negation. Case doesn't count: "RESTART" finds
    // "restart".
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
    // This can't stand in the table, since it needs a second parameter, the recipient.
    if (isAction("selectData")) {
        const CAS::Text recipient = parameters.getText("recipient");
        return recipient.isEmpty()
            ? CommandStatus::failed
            : doneOr(CommandStatus::cancelled, ShowRespondentData(workflowId, recipient));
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

// The command may already be there, so it is made only if the viewer doesn't find it.
void FormsRegisterCommands(Atom name)
{
    if (name == "Forms"_atom && !PeluView.findCommand(name))
        PeluView.registerCommand(PeluView.newCommand(name));
}

// The caller keeps its own cabinet; a copy is made and released to the command, where
// FormsGetParams finds it under paramsKey.
CommandStatus FormsSetParams(HostCommand command, HostCab parameters)
{
    PeluView.putCommandCab(command, paramsKey, CAS::Cab::copyFrom(parameters).release());
    PeluView.putCommandCab(command, "ParamsDesc", nullptr);
    return CommandStatus::ready;
}

// The target is cleared first, or entries that it held before would mix with the command's
// parameters.
void FormsGetParams(HostCommand command, HostCab parameters)
{
    ASExtra.clearCab(parameters);
    ASExtra.copyCabInto(parameters, PeluView.getCommandCab(command, paramsKey, true));
}

// The host's cabinet is only borrowed: what is put into it is seen by the host, which goes on
// owning it.
void FormsGetProps(HostCommand, HostCab properties)
{
    CAS::Cab own = CAS::Cab::borrow(properties);
    for (const char* key : {"CanBatch", "CanShowDialog", "CanDescribeParams"})
        own.putBool(key, false);
    own.putBool("IsURLCommand", true);
}

// Gives the handler's unused entries a function with a fixed answer.
template <CommandStatus status> CommandStatus answerAlways(HostCommand)
{
    return status;
}

}

// The handler is static because the viewer is given its address, which has to hold after this
// function returns.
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
    // The exchange sets the flag and yields its old value in one step, so just the first call
    // registers the handler.
    if (static bool isInstalled = false; !std::exchange(isInstalled, true))
        PeluView.registerCommandHandler("Forms"_atom, &handler);
}
