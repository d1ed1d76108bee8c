#pragma once

#include "pellumo/api/table.h"

// Texts, key-value cabinets and dates.

#define PELU_TABLE ASExtra
#include "pellumo/api/declare_table.h"
