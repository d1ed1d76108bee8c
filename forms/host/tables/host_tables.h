#pragma once

#include "pellumo/api/table.h"

// The host's function tables as the plug-in obtains them. What the host does not have stays null.

struct AcquiredTable {
    HostTable table = nullptr;
    std::uint32_t version = 0; // 0 when there is no table
};

// The table at `minimumVersion` or later. A host that cannot tell the versions of its tables is
// asked for known ones, the newest first.
AcquiredTable AcquireHostTable(const char* name, std::uint32_t minimumVersion);

// PeluSupport and the tables that the plug-in cannot start without. False when one is missing.
bool AcquireStartupTables();

// All further tables, and newer ones in the place of some of the first. False when one is missing
// without which the plug-in cannot work.
bool AcquireFurtherTables();

// The table of the script engine. False when the host has none.
bool ImportScriptEngineTable();
