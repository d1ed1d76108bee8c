#pragma once

#include "pellumo/api/table.h"

#include <cstddef>

// How the host loads a plug-in: the module's one exported routine, then its setup routine, then the
// handshake; then the routines that the handshake gave, in the order in which they stand there.

inline constexpr std::uint32_t pluginHandshakeVersion = 0x20000;

// The code of a program or a plug-in with what it ships beside it.
struct Bundle {
    const char* resourceFolder;
    std::uint32_t resourceMap; // by which the host knows the resources
};

struct PluginEntryRecord {
    std::uint64_t size = sizeof(PluginEntryRecord);
    const Bundle* pluginBundle = nullptr;
    const Bundle* hostBundle = nullptr;
};
static_assert(offsetof(PluginEntryRecord, pluginBundle) == 8);
static_assert(offsetof(PluginEntryRecord, hostBundle) == 16);

struct PluginHandshakeRecord {
    std::uint16_t size = 40;
    std::uint16_t reserved[2] = {};
    Atom name = Atom::none;
    bool (*exportTables)() = nullptr;
    bool (*importAndRegister)() = nullptr;
    bool (*init)() = nullptr;
    bool (*unload)() = nullptr;
};
static_assert(offsetof(PluginHandshakeRecord, name) == 6);
static_assert(offsetof(PluginHandshakeRecord, exportTables) == 8);
static_assert(offsetof(PluginHandshakeRecord, unload) == 32);

using PluginHandshakeProc = bool (*)(std::uint32_t version, PluginHandshakeRecord*);

struct PluginSetupRecord {
    std::uint32_t version = pluginHandshakeVersion;
    ExtensionID extension = nullptr;
    HostTable core = nullptr;
    PluginHandshakeProc handshake = nullptr; // written by the setup routine
};
static_assert(offsetof(PluginSetupRecord, extension) == 8);
static_assert(offsetof(PluginSetupRecord, handshake) == 24);

using PluginSetupProc = bool (*)(std::uint32_t version, PluginSetupRecord*);

// The plug-in answers the version that both sides speak.
using PluginMainProc = std::int32_t (*)(std::uint32_t hostVersion, std::uint32_t* version,
    PluginSetupProc* setup, const PluginEntryRecord*);

extern "C" std::int32_t PeluPluginMain(std::uint32_t hostVersion, std::uint32_t* version,
    PluginSetupProc* setup, const PluginEntryRecord* record);
