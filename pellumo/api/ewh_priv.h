#pragma once

#include "pellumo/api/table.h"

// The browser that shows a document.

#define PELU_TABLE EWHPrivHFT
#include "pellumo/api/declare_table.h"
