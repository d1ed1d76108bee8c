#pragma once

#include "forms/xfa/dom/node/node.h"

// For a field that stands at a place of its own, if another one around it is called the same: the
// heading of its column, or what its line begins with. Empty where both have the same, too.
xqString GetHeadingOfPlacedTwin(XFANodeImpl& field, const xqString& words);
