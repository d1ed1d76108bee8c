#pragma once

#include "pellumo/api/table.h"

// The tables that the plug-in offers to others. The host asks a server whenever somebody wants its
// table; each table is made once. A newer version than the plug-in has is answered with null.

HostTable FormsTableServer(ExtensionID extension, std::uint32_t version);
HostTable XFATableServer(ExtensionID extension, std::uint32_t version);
HostTable TextServicesTableServer(ExtensionID extension, std::uint32_t version);
HostTable FormsPrivateTableServer(ExtensionID extension, std::uint32_t version);

// Registers the servers and starts the forms notifications. A table whose name is taken by somebody
// else is offered under that name behind a "$". False when the host refuses one.
bool PluginExportTables();
