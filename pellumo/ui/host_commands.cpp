/*
 * Keeps the handlers that plug-ins register by name and the commands made from them. A handler is
 * started by startCommandHandlers or, if it comes later, right at its registration. newCommand
 * ties a command to the handler of that name; its caller then attaches a document and drives it
 * through runStep. addCommandEntries offers part of this to plug-ins, with a few small adapters.
 */
#include "pellumo/ui/host_commands.h"

#include "pellumo/text/cab_record.h"
#include "pellumo/view/view.h"

#include <list>
#include <map>

struct HostCommandRecord {
    Atom name;
    const CommandHandler* handler;
    bool isRegistered = false;
    ViewDoc document = nullptr;
    CommandStatus status = CommandStatus::ready;
    std::map<std::string, pellumo::CabCabinet> cabinets;
};

namespace pellumo::ui {
namespace {

std::map<Atom, const CommandHandler*> handlers;
// A list, since a HostCommand is the address of its record and must stay valid while further
// commands are added.
std::list<HostCommandRecord> commands;
bool haveStarted = false;

void start(Atom name, const CommandHandler& handler)
{
    if ((!handler.initialize || handler.initialize(name)) && handler.registerCommands)
        handler.registerCommands(name);
}

void registerCommandHandler(Atom name, const CommandHandler* handler)
{
    handlers[name] = handler;
    if (haveStarted)
        start(name, *handler);
}

HostCab getCommandCab(HostCommand command, const char* key, bool create)
{
    // Indexing makes an empty slot even when nothing is to be created. The answer is then null,
    // and a later call with create set fills that slot.
    CabCabinet& cabinet = command->cabinets[key];
    if (!cabinet && create)
        cabinet.reset(text::newCab());
    return cabinet.get();
}

}

HostCommand newCommand(Atom name)
{
    const auto found = handlers.find(name);
    return found == handlers.end() ? nullptr : &commands.emplace_back(name, found->second);
}

HostCommand findCommand(Atom name)
{
    for (HostCommandRecord& command : commands)
        if (command.isRegistered && command.name == name)
            return &command;
    return nullptr;
}

void setCommandDocument(HostCommand command, ViewDoc document)
{
    command->document = document;
}

const CommandHandler& handlerOf(HostCommand command)
{
    return *command->handler;
}

CommandStatus statusOf(HostCommand command)
{
    return command->status;
}

CommandStatus runStep(HostCommand command, CommandHandler::Step CommandHandler::*step)
{
    const CommandHandler::Step routine = command->handler->*step;
    // A step that the handler leaves empty counts as failed. While the routine runs, statusOf
    // still gives the previous answer.
    command->status = routine ? routine(command) : CommandStatus::failed;
    return command->status;
}

void startCommandHandlers()
{
    haveStarted = true;
    // Goes through a copy: a handler registered during another's start is started at once, as
    // haveStarted is already true, and would come up a second time in the live map.
    for (const auto& [name, handler] : std::map{handlers})
        start(name, *handler);
}

void releaseCommandHandlers()
{
    haveStarted = false;
    commands.clear();
    // The commands are gone and the map is empty before the first terminate runs, so a handler
    // can't reach its commands there any more.
    for (const auto& [name, handler] : std::exchange(handlers, {}))
        if (handler->terminate)
            handler->terminate(name);
}

void addCommandEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.registerCommandHandler, registerCommandHandler);
    table.set(PeluView.newCommand, newCommand);
    table.set(PeluView.findCommand, findCommand);
    table.set(PeluView.registerCommand, [](HostCommand command) { command->isRegistered = true; });
    table.set(PeluView.getCommandCab, getCommandCab);
    table.set(PeluView.putCommandCab, [](HostCommand command, const char* key, HostCab cabinet) {
        command->cabinets[key].reset(cabinet);
    });
    table.set(getCommandParams, [](HostCommand command, HostCab parameters) {
        if (command->handler->getParams)
            command->handler->getParams(command, parameters);
    });
    table.set(PeluView.getCommandStatus, statusOf);
    table.set(PeluView.getCommandViewDoc, [](HostCommand command) {
        return view::isViewDocDead(command->document) ? nullptr : command->document;
    });
    table.set(PeluView.getCommandDoc,
        [](HostCommand command) { return view::getPDFDocument(command->document); });
}

}
