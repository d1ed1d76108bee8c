#pragma once

#include "forms/xfa/dom/node/node.h"

// What people know a field by, for messages: its caption, or in a table, where it has none, what is
// told of it; else its name in the form.
xqString GetXFAKnownName(const XFANode& field);
