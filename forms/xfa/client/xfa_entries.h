#pragma once

#include "pellumo/api/types.h"

// Entries of the XFA table about the way a document's form is rendered. All answer false for a
// document without an XFA form.

bool XFAUsesZazoFormLayout(PDDoc document);
bool XFARefreshRenderingHelper(PDDoc document);
bool XFARerenderWithHelper(PDDoc document);
bool XFASetRenderingEnabled(PDDoc document, bool enable);

// Loads the form of a document that was opened: mode 1 always, 3 again under the trust lockdown.
void XFAConvertDocumentForm(PDDoc document, std::int32_t mode);
