#pragma once

#include "pellumo/api/table.h"

// The fonts installed on this machine.

#define PELU_TABLE PDSysFont
#include "pellumo/api/declare_table.h"
