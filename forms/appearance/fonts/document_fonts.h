#pragma once

#include "pellumo/api/types.h"

// The fonts that the engine finds in a document, read once while it is open.

bool HasFontServiceForDocument(PDDoc document);
void PrepareFontServiceForDocument(PDDoc document, bool isXFA); // reads them while the host is idle
