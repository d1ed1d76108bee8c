/*
 * Creates function tables and passes lookups, registration and replacement of entries on to the
 * core tables, so the tables themselves are kept there. Bad descriptions are raised as errors
 * before a table is made.
 */
#include "pellumo/core/dormant_tables.h"
#include "pellumo/core/tables.h"
#include "pellumo/support/support.h"

#include <algorithm>

namespace pellumo::support {

HostTable newEmptyFunctionTable(ExtensionID, std::int32_t entryCount)
{
    if (entryCount < 0)
        raiseError(errBadParameter);
    return newTable(entryCount, 0xFFFFFFFF);
}

HostTable newFunctionTable(ExtensionID, const FunctionTableDescription* description)
{
    if (!description || description->size < sizeof(FunctionTableDescription))
        raiseError(errBadParameter);
    // The routines are copied from index 1 on, behind the slot at the front: the first routine of
    // the description becomes table[1].
    HostTable table = newTable(static_cast<int>(description->entryCount), description->version);
    if (description->routines)
        std::copy_n(description->routines, description->entryCount, table + 1);
    return table;
}

bool isTableAvailable(HostTable table)
{
    // A table may be known and yet dormant; callers should see it as available only when it is
    // not.
    return isKnownTable(table) && !dormantTables().contains(table);
}

std::uint32_t getTableVersion(HostTable table)
{
    return tableVersion(table);
}

bool registerTableServer(const char* name, TableServer server)
{
    return pellumo::registerTableServer(name, server, nullptr);
}

void replaceTableEntry(
    HostTable table, std::int32_t entry, TableRoutine replacement, ExtensionID, std::uint32_t)
{
    replaceEntry(table, entry, replacement);
}

TableRoutine getReplacedEntry(HostTable table, std::int32_t entry, TableRoutine replacement)
{
    return replacedEntry(table, entry, replacement);
}

}
