#pragma once

#include "pellumo/api/handlers.h"
#include "pellumo/core/tables.h"

// Named commands, which plug-ins provide. The program runs none; a test plays the sequence or the
// message bar that would.

namespace pellumo::ui {

void addCommandEntries(TableBuilder<PeluViewTable>& table);
void startCommandHandlers(); // after the init of plug-ins
void releaseCommandHandlers(); // with all commands, before plug-ins unload

HostCommand newCommand(Atom name);
HostCommand findCommand(Atom name);

void setCommandDocument(HostCommand command, ViewDoc document);
const CommandHandler& handlerOf(HostCommand command);
CommandStatus statusOf(HostCommand command);
// Runs one of its handler's steps and keeps the answer as the command's status.
CommandStatus runStep(HostCommand command, CommandHandler::Step CommandHandler::*step);

}
