/*
 * Fills the ESHFT table with the script routines by reading the list of entries with a macro that
 * sets one slot for each numbered function.
 */
#include "pellumo/core/tables.h"
#include "pellumo/script/script.h"

#define PELU_TABLE_TYPE ESHFTTable
#define PELU_ENTRIES "pellumo/api/entries/ESHFT.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void installScriptTable()
{
    TableBuilder<ESHFTTable> table{256};
#define ENTRY(number, result, entry, parameters) table.set(ESHFT.entry, script::entry);
#define NAMED(number, entry)
// clang-format off
#include "pellumo/api/entries/ESHFT.def"
// clang-format on
#undef ENTRY
#undef NAMED
}

}
