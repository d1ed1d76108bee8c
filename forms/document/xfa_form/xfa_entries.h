#pragma once

#include "pellumo/api/types.h"

// Entries of the XFA table about the way a document's form is rendered. All answer false for a
// document without an XFA form.

bool XFAUsesZazoFormLayout(PDDoc document);
bool XFARefreshRenderingHelper(PDDoc document);
bool XFARerenderWithHelper(PDDoc document);
bool XFASetRenderingEnabled(PDDoc document, bool enable);
// Whether changes of the form are written into the pages.
bool XFASetRenderStateFlag(PDDoc document, std::int16_t isOn);
// Writes what is due at once. An error that tells of a missing language becomes a host error.
void XFARerenderDynamicForm(PDDoc document);

std::int32_t XFACheckPluginVersion(); // tells the person that another one is needed; always 0
