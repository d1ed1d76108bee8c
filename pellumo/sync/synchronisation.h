#pragma once

#include "pellumo/api/soap.h"
#include "pellumo/core/tables.h"

// Keeps the person's files on servers in step with his copies, from the idle loop.

namespace pellumo::sync {

// The entries of SOAP that are about servers. Nodes that aren't kept for long stay with the
// tracker.
void setServerEntries(TableBuilder<SOAPTable>& table);

// Runs the idle loop until all is done that can be done now, and those who wait for it have heard
// of it. Not inside a modal dialog.
void finishSynchronisation();

}
