#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/host_tables.h"
#include "forms/plugin/exported_tables.h"
#include "forms/plugin/plugin.h"

#include <algorithm>

// The bundles of the record need not be kept: both sides find them by the code that they hold.
std::int32_t PeluPluginMain(std::uint32_t hostVersion, std::uint32_t* version,
    PluginSetupProc* setup, const PluginEntryRecord*)
{
    *version = std::min(hostVersion, pluginHandshakeVersion);
    *setup = PluginSetup;
    return 1;
}

bool PluginSetup(std::uint32_t version, PluginSetupRecord* record)
{
    if (version != pluginHandshakeVersion || record->version != pluginHandshakeVersion)
        return false;
    extensionID = record->extension;
    CoreTable::routines = record->core;
    if (!AcquireStartupTables())
        return false;
    record->handshake = makeCallback(PluginHandshake);
    return true;
}

bool PluginHandshake(std::uint32_t version, PluginHandshakeRecord* record)
{
    if (version != pluginHandshakeVersion)
        return false;
    record->name = "Forms"_atom;
    record->exportTables = makeCallback(PluginExportTables);
    record->importAndRegister = makeCallback(PluginImportAndRegister);
    record->init = makeCallback(PluginInit);
    record->unload = makeCallback(PluginUnload);
    return true;
}
