#pragma once

#include "pellumo/api/table.h"

// Signature fields and their state.

#define PELU_TABLE DigSigHFT
#include "pellumo/api/declare_table.h"
