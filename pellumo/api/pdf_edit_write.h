#pragma once

#include "pellumo/api/table.h"

// Making page content.

#define PELU_TABLE PDFEditWrite
#include "pellumo/api/declare_table.h"
