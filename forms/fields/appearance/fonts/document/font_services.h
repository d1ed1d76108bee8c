#pragma once

#include "pellumo/api/types.h"

class PeluFontService;

// Each open document has at most one font service, which ends when the document closes. Whether it
// serves an XFA form is settled by whoever asks first. What fails raises a host error.

// The font service knows all fonts of the form.
PeluFontService& GetFontServiceForDocument(PDDoc document, bool isXFA);
PeluFontService& GetFontServiceForCosDoc(CosDoc document, bool isXFA);

bool HasFontServiceForDocument(PDDoc document);
void PrepareFontServiceForDocument(PDDoc document, bool isXFA); // reads them while the host is idle
