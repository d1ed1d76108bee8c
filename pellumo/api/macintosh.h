#pragma once

#include "pellumo/api/table.h"

// Required by the handshake; it has no entries that anybody calls.

#define PELU_TABLE Macintosh
#include "pellumo/api/declare_table.h"
