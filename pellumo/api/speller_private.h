#pragma once

#include "pellumo/api/table.h"

// Languages and hyphenation.

#define PELU_TABLE SpellerPrivateHFT
#include "pellumo/api/declare_table.h"
