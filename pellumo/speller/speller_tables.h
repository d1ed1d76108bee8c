#pragma once

#include "pellumo/api/speller_private.h"
#include "pellumo/core/tables.h"

namespace pellumo::speller {

void installTables();

// Part of installTables. Spelling has entries in the private table too.
void installSpellTable(TableBuilder<SpellerPrivateHFTTable>& privateTable);

}
