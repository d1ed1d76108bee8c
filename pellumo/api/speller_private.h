#pragma once

#include "pellumo/api/table.h"

// Languages and hyphenation.

// A manager, provider, service, hyphenation or text. Whoever gets one releases it, in any order.
PELU_HANDLE(SpellerHandle);

// How good a place to break a word is.
enum class SpellerBreakKind : std::int32_t { preferred, undesirable, normal };

#define PELU_TABLE SpellerPrivateHFT
#include "pellumo/api/declare_table.h"
