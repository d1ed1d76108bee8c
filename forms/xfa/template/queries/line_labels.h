#pragma once

#include "forms/xfa/dom/node/node.h"

// What a field without a name of its own is called after the texts around it in a subform that
// flows. Empty where these don't tell.
xqString GetNameInLine(XFANodeImpl& field);
