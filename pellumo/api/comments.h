#pragma once

#include "pellumo/api/table.h"

// Comments and their review.

#define PELU_TABLE COMMENTS
#include "pellumo/api/declare_table.h"
