#pragma once

#include "pellumo/api/table.h"

// Dialogs and their items.

struct ResourceContext;

#define PELU_TABLE UITCORE
#include "pellumo/api/declare_table.h"
