#pragma once

#include "pellumo/api/table.h"

// Spell checking.

struct SpellDomainRecord;

// False ends the check.
using SpellReplaceProc
    = bool (*)(HostText replacement, std::int32_t start, std::int32_t end, void* clientData);

// The status of a dialog that was cancelled; otherwise it is 0.
inline constexpr std::uint16_t spellingCancelled = 0xFFFF;

#define PELU_TABLE Spell
#include "pellumo/api/declare_table.h"
