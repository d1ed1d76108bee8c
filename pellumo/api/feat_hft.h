#pragma once

#include "pellumo/api/table.h"

// Which features of the viewer are on.

#define PELU_TABLE FeatHFT
#include "pellumo/api/declare_table.h"
