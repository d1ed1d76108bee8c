#pragma once

#include "pellumo/api/table.h"

// Required by the forms layer at start-up.

#define PELU_TABLE PDFRPriv
#include "pellumo/api/declare_table.h"
