#pragma once

#include "pellumo/api/table.h"

// HTTP requests.

#define PELU_TABLE InetAxes
#include "pellumo/api/declare_table.h"
