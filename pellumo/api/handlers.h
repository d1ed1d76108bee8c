#pragma once

#include "pellumo/api/pelu_view.h"

// Named commands, and data that a browser delivers.

enum class CommandStatus : std::int32_t { ready, working, done, cancelled, failed };

// What stands behind the commands of one name. Slots may be null. Cabinets stay the caller's.
struct CommandHandler {
    using Step = CommandStatus (*)(HostCommand);

    std::uint64_t size = sizeof(CommandHandler);
    bool (*initialize)(Atom name) = nullptr;
    void (*terminate)(Atom name) = nullptr;
    void (*registerCommands)(Atom name) = nullptr;
    void (*slots4To5[2])() = {};
    CommandStatus (*setParams)(HostCommand, HostCab parameters) = nullptr;
    void (*getParams)(HostCommand, HostCab parameters) = nullptr;
    void (*getProps)(HostCommand, HostCab wanted) = nullptr;
    Step showDialog = nullptr;
    Step work = nullptr; // is called again while it answers `working`
    Step cancel = nullptr;
    Step reset = nullptr;
    void (*slots13To17[5])() = {};
};
static_assert(sizeof(CommandHandler) == 144 && offsetof(CommandHandler, setParams) == 6 * 8
    && offsetof(CommandHandler, reset) == 12 * 8);

// What the command's handler answers to getParams. The entry stands here, because few have to do
// with it.
inline constexpr TableEntry<PeluViewTable, 81, void(HostCommand command, HostCab parameters)>
    getCommandParams;

struct DataHandler {
    std::uint64_t size = sizeof(DataHandler);
    std::uint64_t reserved = 0;
    // True when the data was taken.
    bool (*receive)(void* clientData, const char* bytes, std::uint32_t length, ViewDoc document)
        = nullptr;
};
static_assert(sizeof(DataHandler) == 24);
