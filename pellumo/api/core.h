#pragma once

#include "pellumo/api/table.h"

// Atoms, callbacks, errors and the look-up of every other table.

#define PELU_TABLE Core
#include "pellumo/api/declare_table.h"
