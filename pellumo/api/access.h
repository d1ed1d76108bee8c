#pragma once

#include "pellumo/api/table.h"

// Accessibility.

#define PELU_TABLE Access
#include "pellumo/api/declare_table.h"
