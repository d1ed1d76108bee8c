#pragma once

#include "pellumo/api/table.h"

// Reading page content.

#define PELU_TABLE PDFEditRead
#include "pellumo/api/declare_table.h"
