/*
 * Keeps what is selected in a document, as a type and a data pointer in its record, and passes the
 * work on to the server registered for that type. A new selection first ends the old one, and both
 * changes are told to plug-ins and then to the hooks. Keys and Edit commands reach the server only
 * after its procedures have been found present, and commands also need its test to agree. Calls
 * into servers may change the selection, so the record is brought up to date before a server hears
 * of a loss.
 */
#include "pellumo/view/selection.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace pellumo::view {
namespace {

// Made on first use, so that servers can register however early they are set up.
std::vector<SelectionServer*>& servers()
{
    static std::vector<SelectionServer*> registered;
    return registered;
}

// The first server registered for a type gets it; a later one of the same type is not reached.
SelectionServer* serverOf(Atom type)
{
    const auto& registered = servers();
    const auto found = std::find_if(registered.begin(), registered.end(),
        [type](SelectionServer* server) { return server->getType() == type; });
    return found == registered.end() ? nullptr : *found;
}

SelectionServer* emptySelectionServer = nullptr;

SelectionServer* serverIn(ViewDoc document)
{
    const Atom type = getSelectionType(document);
    // A document that is gone also has the type none, so find keeps the server for empty
    // selections from being called for it.
    return type == Atom::none && find(document) ? emptySelectionServer : serverOf(type);
}

}

HookList<void (*)(ViewDoc, void*)>& selectionHooks()
{
    static HookList<void (*)(ViewDoc, void*)> hooks;
    return hooks;
}

void tellSelectionHooks(ViewDoc document)
{
    notify(hostNotifications(), HostNotification::didChangeSelection, document);
    selectionHooks().visitUntil([&](const auto& hook) {
        hook.proc(document, hook.clientData);
        return false;
    });
}

void serveEmptySelections(SelectionServer* server)
{
    emptySelectionServer = server;
}

void showSelectionMenu(ViewDoc document)
{
    if (SelectionServer* server = serverIn(document); server && server->contextMenu)
        callOut([&] { server->contextMenu(document, document->selection, 0, 0); });
}

// Only the pointer is stored, so the server has to live as long as selections are used.
void registerSelectionServer(SelectionServer* server)
{
    servers().push_back(server);
}

// An unknown type or a document that is gone returns false before anything is touched, so the old
// selection stays.
bool setDocSelection(ViewDoc document, Atom type, void* data, bool highlight)
{
    SelectionServer* server = serverOf(type);
    if (!find(document) || !server)
        return false;
    clearSelection(document, highlight);
    document->selectionType = type;
    // The server may turn the data into something of its own to keep. Without keepData the
    // caller's pointer itself is stored and has to stay valid.
    document->selection = server->keepData ? server->keepData(document, data) : data;
    if (server->selected)
        server->selected(document, document->selection);
    tellSelectionHooks(document);
    return true;
}

void* getDocSelection(ViewDoc document)
{
    return find(document) ? document->selection : nullptr;
}

Atom getSelectionType(ViewDoc document)
{
    return find(document) ? document->selectionType : Atom::none;
}

// The second parameter is not used. False means that there was nothing to clear.
bool clearSelection(ViewDoc document, bool)
{
    if (!find(document) || document->selectionType == Atom::none)
        return false;
    CallScope scope;
    // Type and data are emptied before anybody is told. A listener that clears again gets false,
    // and lost is called once for this data.
    const Atom type = std::exchange(document->selectionType, Atom::none);
    SelectionServer* server = serverOf(type);
    void* data = std::exchange(document->selection, nullptr);
    // Plug-ins hear of the loss while the data still exists, since lost may free it.
    notify(hostNotifications(), HostNotification::willLoseSelection, document, type);
    if (server && server->lost)
        callOut([&] { server->lost(document, data); });
    tellSelectionHooks(document);
    return true;
}

bool offerKeyToSelection(ViewDoc document, std::u16string_view characters, std::int16_t modifiers)
{
    SelectionServer* server = serverOf(getSelectionType(document));
    // A server that hands its key back to the program would get it again without end;
    // selectionHasKey makes the inner call return false. Documents without a selection offer keys
    // to nobody, not even to the server for empty ones.
    if (!server || !server->keyDown || document->selectionHasKey)
        return false;
    CallScope scope;
    document->selectionHasKey = true;
    const bool taken = callOut([&] {
        return server->keyDown(document, document->selection,
            static_cast<std::uint32_t>(characters.size()), characters.data(), modifiers);
    });
    document->selectionHasKey = false;
    return taken;
}

bool canPerform(ViewDoc document, EditCommand command)
{
    const SelectionServer* server = serverIn(document);
    if (!server)
        return false;
    // A server without a test for the command doesn't allow it, even if it has the procedure.
    const auto ask = [&](auto test) {
        return test && callOut([&] { return test(document, document->selection); });
    };
    switch (command) {
    case EditCommand::cut:
        return server->cut && ask(server->canCut);
    case EditCommand::copy:
        return server->copy && ask(server->canCopy);
    case EditCommand::paste:
        // Pasting needs no selection, so its test gets the document alone.
        return server->paste && server->canPaste
            && callOut([&] { return server->canPaste(document); });
    case EditCommand::clear:
        return server->deleteSelected && ask(server->canDelete);
    case EditCommand::selectAll:
        return server->selectAll && ask(server->canSelectAll);
    }
    return false;
}

bool perform(ViewDoc document, EditCommand command)
{
    CallScope scope;
    // This also proves that there is a server and that it has the procedure, which the calls below
    // don't check again.
    if (!canPerform(document, command))
        return false;
    const SelectionServer& server = *serverIn(document);
    // Kept apart from the record, to tell after selectAll whether the selection is still the one
    // it was called for.
    void* const data = document->selection;
    callOut([&] {
        switch (command) {
        case EditCommand::cut:
            server.cut(document, data);
            break;
        case EditCommand::copy:
            server.copy(document, data);
            break;
        case EditCommand::paste:
            server.paste(document);
            break;
        case EditCommand::clear:
            server.deleteSelected(document, data);
            break;
        case EditCommand::selectAll:
            // The selection may have ended meanwhile.
            if (void* all = server.selectAll(document, data); document->selection == data)
                document->selection = all;
        }
    });
    return true;
}

}
