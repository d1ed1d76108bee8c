#pragma once

#include "pellumo/api/table.h"

// Public-key security handlers.

#define PELU_TABLE PubSecHFT
#include "pellumo/api/declare_table.h"
