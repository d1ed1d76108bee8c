#pragma once

#include "pellumo/api/table.h"

// Which writing script and encoding suits a text.

#define PELU_TABLE PeluScriptInterface
#include "pellumo/api/declare_table.h"
