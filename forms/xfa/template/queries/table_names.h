#pragma once

#include "forms/xfa/dom/node/node.h"

// What a field or group in a table is called that has no words of its own: the header of its
// column, behind what its row begins with, or else the text before it. A button of a group that
// goes over several columns is called by the header of its own. Empty for all others.
xqString GetXFANameInTable(const XFANode& field);
