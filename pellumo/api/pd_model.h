#pragma once

#include "pellumo/api/table.h"

// PDF documents: pages, annotations, actions, fonts, names, file specifications.

#define PELU_TABLE PDModel
#include "pellumo/api/declare_table.h"
