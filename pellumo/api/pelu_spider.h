#pragma once

#include "pellumo/api/table.h"

// Connections and captured pages.

#define PELU_TABLE PeluSpider
#include "pellumo/api/declare_table.h"
