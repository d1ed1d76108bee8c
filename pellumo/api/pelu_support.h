#pragma once

#include "pellumo/api/table.h"

// Memory, files, paths, byte streams, fixed-point numbers and function tables.

#define PELU_TABLE PeluSupport
#include "pellumo/api/declare_table.h"
