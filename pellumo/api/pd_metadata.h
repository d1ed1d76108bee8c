#pragma once

#include "pellumo/api/table.h"

// XMP metadata of a document.

#define PELU_TABLE PDMetadata
#include "pellumo/api/declare_table.h"
