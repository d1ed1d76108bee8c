#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/core/tables.h"

// The Actions tab, which the host lends to a handler of properties: what annotations do when they
// are clicked, entered or left.

namespace pellumo::ui {

void addActionsPageEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}
