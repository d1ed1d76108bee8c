/*
 * Answers the message bar's questions about a form: the caller puts the keys it wants into a
 * cabinet, and the handler fills them from the state kept for the command's view. Setting
 * parameters can also hide the bar through a preference. While the command is in use, two
 * notifications release that state when a view or a document closes. There is no real work to do,
 * so the remaining steps return fixed statuses.
 */
#include "forms/document/actions/commands/command_handlers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/notifications.h"

namespace {

// True while both notifications are registered; it keeps them from being registered or withdrawn
// twice.
bool isListening = false;

Atom commandName()
{
    return "DocHasFormInfo"_atom;
}

void OnViewDocClosingForInfo(ViewDoc view, void*)
{
    GetOpenDocuments().releaseDocStateForView(view);
}

void OnDocClosingForInfo(PDDoc document, void*)
{
    GetOpenDocuments().releaseDocStateForDocument(document);
}

// Takes the host's registering or unregistering entry, so that both directions pass the same
// callbacks and data and a withdrawal matches its registration.
template <class Entry> void changeListeners(Entry entry)
{
    entry(HostNotification::didCloseViewDoc, extensionID, hostCallback<OnViewDocClosingForInfo>(),
        nullptr);
    entry(HostNotification::docGoesAway, extensionID, hostCallback<OnDocClosingForInfo>(), nullptr);
}

bool DocInfoInitialize(Atom name)
{
    // The name is compared first: a call for another command must not set the flag, or the
    // listeners would stay unregistered for good.
    if (name == commandName() && !std::exchange(isListening, true))
        changeListeners(PeluView.registerNotification);
    return true;
}

void DocInfoTerminate(Atom name)
{
    if (name == commandName())
        ReleaseFormCommandState();
}

void DocInfoRegisterCommands(Atom name)
{
    // An existing command of this name is kept, so a repeated call adds no second one.
    if (name == commandName() && !PeluView.findCommand(name))
        PeluView.registerCommand(PeluView.newCommand(name));
}

CommandStatus DocInfoSetParams(HostCommand command, HostCab parameters)
{
    // The command keeps its parameters beyond this call, so it gets a copy, while the caller's
    // cabinet stays the caller's.
    CAS::Cab copy = CAS::Cab::copyFrom(parameters);
    // Without this key the preference stays as it is; the default of false is not what decides.
    if (const char* key = "MDCE:BarHidden"; copy.hasKey(key))
        SetFormsBoolPreference(FormsPreference::HideDocumentMessageBar, copy.getBool(key, false));
    PeluView.putCommandCab(command, commandParamsKey, copy.release());
    PeluView.putCommandCab(command, "ParamsDesc", nullptr);
    return CommandStatus::ready;
}

// Fills in the keys that the caller has put there.
void DocInfoGetProps(HostCommand command, HostCab cabinet)
{
    CAS::Cab wanted = CAS::Cab::borrow(cabinet);
    // Put in before the state is looked up, so a command whose view has no form state still gets
    // this one key.
    wanted.putBool("IsMDCEItem", true);
    DocFormState* state
        = GetOpenDocuments().getDocStateForView(PeluView.getCommandViewDoc(command));
    if (!state)
        return;
    // An empty text leaves the caller's placeholder under the key, just as a missing icon does
    // below.
    const auto putText = [&](const char* key, const CAS::Text& text) {
        if (!text.isEmpty())
            wanted.putText(key, text);
    };
    if (const char* key = "MDCE:Name"; wanted.hasKey(key))
        ASExtra.putCabAtom(cabinet, key, commandName());
    if (const char* key = "MDCE:Active"; wanted.hasKey(key))
        wanted.putBool(key, state->messageBar.isActive());
    if (const char* key = "MDCE:ToolBar"; wanted.hasKey(key))
        ASExtra.putCabAtom(cabinet, key, state->messageBar.getToolbar());
    if (const char* key = "MDCE:Icon"; wanted.hasKey(key))
        if (const HostImage icon = state->messageBar.getIcon())
            ASExtra.putCabPointer(cabinet, key, "AVIcon", icon, nullptr);
    if (const char* key = "MDCE:Instructions"; wanted.hasKey(key))
        putText(key, state->messageBar.getInstructions());
    if (const char* key = "MDCE:Description"; wanted.hasKey(key))
        putText(key, state->messageBar.getDescription());
    if (const char* key = "MDCE:Priority"; wanted.hasKey(key))
        wanted.putInt(key, state->messageBar.getPriority());
}

template <CommandStatus status> CommandStatus answer(HostCommand)
{
    return status;
}

}

const CommandHandler& GetDocInfoCommandHandler()
{
    static const CommandHandler handler{.initialize = hostCallback<DocInfoInitialize>(),
        .terminate = hostCallback<DocInfoTerminate>(),
        .registerCommands = hostCallback<DocInfoRegisterCommands>(),
        .setParams = hostCallback<DocInfoSetParams>(),
        .getParams = hostCallback<CopyCommandParams>(),
        .getProps = hostCallback<DocInfoGetProps>(),
        .showDialog = hostCallback<answer<CommandStatus::failed>>(),
        .work = hostCallback<answer<CommandStatus::done>>(),
        .cancel = hostCallback<answer<CommandStatus::cancelled>>(),
        .reset = hostCallback<answer<CommandStatus::ready>>()};
    return handler;
}

// Reached both from the command's termination and from UnregisterFormCommands; whichever comes
// second finds the flag cleared and does nothing.
void ReleaseFormCommandState()
{
    if (std::exchange(isListening, false))
        changeListeners(PeluView.unregisterNotification);
}
