#pragma once

#include "pellumo/api/table.h"

// Marks on the start-up clock.

#define PELU_TABLE PerformanceTimer
#include "pellumo/api/declare_table.h"
