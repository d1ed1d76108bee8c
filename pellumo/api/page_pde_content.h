#pragma once

#include "pellumo/api/table.h"

// The content of a page, shared between its users.

#define PELU_TABLE PagePDEContent
#include "pellumo/api/declare_table.h"
