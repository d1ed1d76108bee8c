#pragma once

#include "pellumo/api/pds_read.h"
#include "pellumo/api/table.h"

// Writing the structure tree. The host keeps the trees of parents and of IDs in step with every kid
// that comes or goes.

// Marked content that is to become a kid.
PELU_HANDLE(MarkedContentRef);

#define PELU_TABLE PDSWrite
#include "pellumo/api/declare_table.h"
