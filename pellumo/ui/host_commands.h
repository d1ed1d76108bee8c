#pragma once

#include "pellumo/api/handlers.h"
#include "pellumo/core/tables.h"

// Named commands, which plug-ins provide. The program runs none; a test plays the sequence or the
// message bar that would.

namespace pellumo::ui {

void addCommandEntries(TableBuilder<PeluViewTable>& table);
void releaseCommandHandlers(); // with all commands, before plug-ins unload

// The handlers are initialised, and register their commands, when the first one is wanted.
HostCommand newCommand(Atom name);
HostCommand findCommand(Atom name);

void setCommandDocument(HostCommand command, ViewDoc document);
const CommandHandler& handlerOf(HostCommand command);
// Runs one of its handler's steps and keeps the answer as the command's status.
CommandStatus runStep(HostCommand command, CommandHandler::Step CommandHandler::*step);

}
