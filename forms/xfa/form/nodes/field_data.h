#pragma once

#include "forms/xfa/dom/node/node_ref.h"

// The value of the field or group is in the data. That of a radio group may be there once for all
// buttons, or with each.
bool HasXFAFieldData(XFANodeImpl& field);

// Nobody has filled it in: it is empty, or holds what the template begins with.
bool IsXFAFieldUnfilled(XFANodeImpl& field);
