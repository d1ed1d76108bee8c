#pragma once

#include "pellumo/api/table.h"

// Accessibility.

PELU_HANDLE(AccessibleObject);

#define PELU_TABLE Access
#include "pellumo/api/declare_table.h"
