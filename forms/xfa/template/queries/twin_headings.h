#pragma once

#include "forms/xfa/dom/node/node.h"

// The heading of the part of the form that a field is in, if another part beside it has the same
// words for a field, as "Name" below "Landlord" and again below "Tenant". Empty for all others.
xqString GetHeadingOfTwin(XFANodeImpl& field, const xqString& words);
