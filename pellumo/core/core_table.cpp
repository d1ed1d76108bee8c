#include "pellumo/api/core.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/core_table.h"
#include "pellumo/core/tables.h"

#define PELU_TABLE_TYPE CoreTable
#define PELU_ENTRIES "pellumo/api/entries/Core.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void installCoreTable()
{
    TableBuilder<CoreTable> table{0x40000};
    table.set(Core.pushExceptionFrame, pushExceptionFrame);
    table.set(Core.popExceptionFrame, popExceptionFrame);
    table.set(Core.getExceptionCode, lastErrorCode);
    table.set(Core.raiseError, [](std::int32_t code) { raiseError(code); });
    table.set(Core.atomFromString, [](const char* name) { return internAtom(name); });
    table.set(Core.findAtom, [](const char* name) { return findAtom(name); });
    table.set(Core.getAtomString, atomName);
    // Plug-ins and host share one calling convention, so a routine is its own callback.
    table.set(Core.createCallback, [](ExtensionID, void* routine) { return routine; });
    table.set(Core.destroyCallback, [](void*) {});
    table.set(Core.getTable, [](Atom name, std::uint32_t version) {
        return name == Atom::none ? nullptr : findTable(atomName(name), version);
    });
}

}
