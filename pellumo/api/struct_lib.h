#pragma once

#include "pellumo/api/table.h"

// Shared containers.

#define PELU_TABLE StructLib
#include "pellumo/api/declare_table.h"
