#pragma once

#include "pellumo/api/table.h"

// Writing the structure tree.

#define PELU_TABLE PDSWrite
#include "pellumo/api/declare_table.h"
