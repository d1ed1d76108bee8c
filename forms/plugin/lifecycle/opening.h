#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// What happens to a form when its document opens. Those who listen first prepare its fields, and
// greet the documents that are open already; later ones bring its XFA form to life.
void ListenToOpening();
void ListenToOpeningOfXFAForms();

// Loads the form of a document that was opened: mode 1 always, 3 again under the trust lockdown.
void XFAConvertDocumentForm(PDDoc document, std::int32_t mode);
