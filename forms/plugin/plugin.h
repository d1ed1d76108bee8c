#pragma once

#include "pellumo/api/plugin.h"

// The routines through which the host starts and ends the plug-in, in the order in which it calls
// them. Each that answers false ends the load. What is exported comes between handshake and import:
// PluginExportTables.

bool PluginSetup(std::uint32_t version, PluginSetupRecord* record);
bool PluginHandshake(std::uint32_t version, PluginHandshakeRecord* record);
bool PluginImportAndRegister();
bool PluginInit();
bool PluginUnload();
