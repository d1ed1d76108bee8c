#pragma once

#include "pellumo/api/table.h"

// Links to the web.

#define PELU_TABLE WebLink
#include "pellumo/api/declare_table.h"
