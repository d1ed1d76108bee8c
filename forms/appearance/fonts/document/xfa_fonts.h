#pragma once

#include "pellumo/api/types.h"

#include <memory>

class PeluFontService;
class piDocumentContext;

// What the models of an XFA form say of its fonts.

// A service with the form's configuration and the fonts of its device; null without a device model.
std::unique_ptr<PeluFontService> NewConfiguredFontService(
    const piDocumentContext& form, CosDoc document, bool useFontWidths, bool deferred);

// Whether the document has a template that uses the composite fonts of the default resources: its
// compatibility flag 0x1000000000.
bool TemplateUsesCompositeFonts(PDDoc document);
