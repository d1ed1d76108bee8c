#pragma once

#include "pellumo/api/table.h"

// Spell checking.

#define PELU_TABLE Spell
#include "pellumo/api/declare_table.h"
