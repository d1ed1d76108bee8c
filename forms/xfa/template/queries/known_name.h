#pragma once

#include "forms/xfa/dom/node/node.h"

// What people know a field by, for messages: its caption, what is told of it, or the headers of its
// table; else its name in the form.
xqString GetXFAKnownName(const XFANode& field);
