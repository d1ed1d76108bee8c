/*
 * Fills the host's table of Cos routines from the list in Cos.def, binding each ENTRY to the
 * function of the same name in cos. The entry for lost dictionary values is set by hand.
 */
#include "pellumo/cos/cos_table.h"

#include "pellumo/api/lost_entries.h"
#include "pellumo/core/tables.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"

#define PELU_TABLE_TYPE CosTable
#define PELU_ENTRIES "pellumo/api/entries/Cos.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {
namespace {

bool isLost(CosObj dictionary, Atom key)
{
    // A key that was never there yields null, not a reference, and so isn't lost.
    const auto* const entries = cos::dictionaryOf(dictionary);
    return entries && entries->find(key).isReference() && !cos::dictHasKey(dictionary, key);
}

}

void installCosTable()
{
    TableBuilder<CosTable> table{0x50000};
#define ENTRY(number, result, entry, parameters) table.set(Cos.entry, cos::entry);
#define NAMED(number, entry)
// clang-format off
#include "pellumo/api/entries/Cos.def"
// clang-format on
#undef ENTRY
#undef NAMED
    table.set(isDictEntryLost, isLost);
}

}
