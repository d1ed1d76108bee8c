#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/core/tables.h"

// What leaves this machine: requests, links and mail.

namespace pellumo::net {

void installTables();
void addNetEntries(TableBuilder<PeluViewTable>& table);
void addNetEntries(TableBuilder<PeluViewUserInterfaceTable>& table);
void addNetEntries(TableBuilder<CoreToolTable>& table);

void announceToPlugins(); // after their init
void releasePlugins(); // before they are unloaded

// Runs the idle loop until all transfers have ended and those who started them are done with the
// answers. Not inside a modal dialog, for which one of them may be waiting.
void finishTransfers();

// Parts of installTables
void installInetAxesTable();
void installSendMailTable();

}
