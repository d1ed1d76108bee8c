#pragma once

#include "forms/xfa/dom/node/node.h"

bool IsXFACalculated(XFANodeImpl& node); // by a script of its own

// Sets the raw value of a field or group to what a script has reckoned. A field that can't hold it,
// as a whole number a fraction, logs that and is empty: its old value would pass for the result.
void SetXFAResult(XFANodeImpl& node, const xqString& text);
