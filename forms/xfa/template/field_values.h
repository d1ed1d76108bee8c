#pragma once

#include "forms/xfa/dom/node.h"

// The value of a form field: as the text that a text field shows, or as it is stored.
xqString GetXFAFieldTextValue(const XFANode& field);
xqString GetXFAFieldRawValue(const XFANode& field);
xqString GetXFAFieldFormattedValue(const XFANode& field); // as it is displayed
