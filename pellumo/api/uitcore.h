#pragma once

#include "pellumo/api/table.h"

// Dialogs and their items.

#define PELU_TABLE UITCORE
#include "pellumo/api/declare_table.h"
