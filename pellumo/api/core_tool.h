#pragma once

#include "pellumo/api/table.h"

// Services between core and viewer: further tables, mutexes, fonts, permissions, rich text.

#define PELU_TABLE CoreTool
#include "pellumo/api/declare_table.h"
