#pragma once

#include "pellumo/api/table.h"

// PDF objects.

#define PELU_TABLE Cos
#include "pellumo/api/declare_table.h"
