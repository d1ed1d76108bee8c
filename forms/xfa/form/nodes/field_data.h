#pragma once

#include "forms/xfa/dom/node/node_ref.h"

// The value of the field or group is in the data. That of a radio group may be there once for all
// buttons, or with each.
bool HasXFAFieldData(XFANodeImpl& field);

// The data have this value without what the form's picture for them leaves out: "250117" stands for
// a day of 1925, too. Never where the data are signed: nothing else is.
bool HasXFAShortData(XFANodeImpl& field, const xqString& value);

// Nobody has filled it in: it is empty, or holds what the template begins with.
bool IsXFAFieldUnfilled(XFANodeImpl& field);
