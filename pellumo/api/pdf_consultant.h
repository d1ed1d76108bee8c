#pragma once

#include "pellumo/api/table.h"

// Walks over all objects of a document.

#define PELU_TABLE PDFConsultant
#include "pellumo/api/declare_table.h"
