#pragma once

#include "pellumo/api/table.h"

// Drawing, form-edit mode, the task pane, property bars and preference tables.

#define PELU_TABLE PeluViewUserInterface
#include "pellumo/api/declare_table.h"
