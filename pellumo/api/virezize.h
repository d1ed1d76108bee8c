#pragma once

#include "pellumo/api/table.h"

// Digital editions.

#define PELU_TABLE Virezize
#include "pellumo/api/declare_table.h"
