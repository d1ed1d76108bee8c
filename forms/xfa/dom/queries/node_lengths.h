#pragma once

#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/types.h"

// A length that the node has as an attribute, in points and within what a page can hold.
Fixed GetXFALength(XFANodeImpl& node, XFATag attribute);
// A factor that a form states, likewise in range.
Fixed XFANumberToFixed(double number);
