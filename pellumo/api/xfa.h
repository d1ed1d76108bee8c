#pragma once

#include "pellumo/api/table.h"

// What the forms plug-in offers to other plug-ins for XFA forms. Asked for at version 2. Reports
// are host memory, which the caller frees; a null buffer is an empty report.

class CPDField;
struct XMLSignatureRequest;

#define PELU_TABLE XFA
#include "pellumo/api/declare_table.h"
