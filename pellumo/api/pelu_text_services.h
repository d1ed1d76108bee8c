#pragma once

#include "pellumo/api/table.h"

// Layout and editing of rich text, which the forms plug-in offers to other plug-ins. Asked for at
// version 0x10000. Contents are new texts of page-content operators, which the caller destroys.

class PLTSLayoutContext;
class PLTSPeluInteractiveContext;
struct XFABarcodeParams;
struct TextEditParams;
struct EditProcedures;
struct TextStreamHolder;
struct TextEditAttrs;

#define PELU_TABLE PeluTextServices
#include "pellumo/api/declare_table.h"
