#pragma once

#include "pellumo/api/table.h"

// What signing needs to know of a document and its forms.

#define PELU_TABLE DigSigPrivHFT
#include "pellumo/api/declare_table.h"
