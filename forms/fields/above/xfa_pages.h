#pragma once

#include "pellumo/api/types.h"

// Whether the document's pages were written by its XFA form, which writes them anew when a text has
// outgrown its field. Those that were signed stay.
bool DoXFAPagesGrow(PDDoc document);
