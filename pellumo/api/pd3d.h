#pragma once

#include "pellumo/api/table.h"

// 3D annotations.

#define PELU_TABLE PD3D
#include "pellumo/api/declare_table.h"
