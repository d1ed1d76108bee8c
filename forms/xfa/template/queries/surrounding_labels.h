#pragma once

#include "forms/xfa/dom/node/node.h"

// What a field or group without a name of its own is called after the texts around it, outside
// tables: those in its line, or else in its column. Empty where these don't tell.
xqString GetNameBySurroundings(XFANodeImpl& field);
