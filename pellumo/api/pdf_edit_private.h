#pragma once

#include "pellumo/api/font_engine_handles.h"
#include "pellumo/api/table.h"

// Fonts of page content, beyond the public tables.

#define PELU_TABLE PDFEditPrivate
#include "pellumo/api/declare_table.h"
