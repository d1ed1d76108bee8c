#pragma once

#include "pellumo/api/table.h"

// Automation from outside.

#define PELU_TABLE ZRVK_Automation
#include "pellumo/api/declare_table.h"
