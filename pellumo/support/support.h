#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_support.h"

namespace pellumo {

template <class Table> class TableBuilder;

void installSupportTables();

// The entries of CoreTool that belong here: mutexes, text conversion and search, random bytes.
void addSupportEntries(TableBuilder<CoreToolTable>& table);

// The routines behind PeluSupport, for the host's own use: entries/PeluSupport.def says what they
// do.
namespace support {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/PeluSupport.def"
#undef ENTRY
#undef NAMED
}

}
