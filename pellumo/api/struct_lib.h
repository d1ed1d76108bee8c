#pragma once

#include "pellumo/api/table.h"

// The structure of tagged documents.

struct StructureOptions; // see authoring.h

#define PELU_TABLE StructLib
#include "pellumo/api/declare_table.h"
