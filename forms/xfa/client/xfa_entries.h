#pragma once

#include "pellumo/api/types.h"

// Entries of the XFA table about the way a document's form is rendered. All answer false for a
// document without an XFA form.

bool XFANeedsDynamicRender(PDDoc document);
bool XFAUsesZazoFormLayout(PDDoc document);
bool XFARefreshRenderingHelper(PDDoc document);
bool XFARerenderWithHelper(PDDoc document);
bool XFASetRenderingEnabled(PDDoc document, bool enable);
