#pragma once

#include "pellumo/api/speller_private.h"
#include "pellumo/core/tables.h"

namespace pellumo::speller {

void installTables();

// How often plug-ins have asked for the next misspelled word.
std::uint64_t checkCount();

// Part of installTables. Spelling has entries in the private table too.
void installSpellTable(TableBuilder<SpellerPrivateHFTTable>& privateTable);

}
