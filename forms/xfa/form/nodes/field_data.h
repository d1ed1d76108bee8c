#pragma once

#include "forms/xfa/dom/node/node_ref.h"

// The value of the field or group is in the data. That of a radio group may be there once for all
// buttons, or with each.
bool HasXFAFieldData(XFANodeImpl& field);
