#pragma once

#include "pellumo/api/table.h"

// Reading the structure tree.

#define PELU_TABLE PDSRead
#include "pellumo/api/declare_table.h"
