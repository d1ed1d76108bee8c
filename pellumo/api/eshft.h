#pragma once

#include "pellumo/api/table.h"

// The JavaScript engine.

#define PELU_TABLE ESHFT
#include "pellumo/api/declare_table.h"
