#pragma once

#include "forms/xfa/form/nodes/form_field.h"

// Fills a choice list as its "bindItems" says, if that is meant for the connection, or for the
// empty one. A reference that finds nothing leaves the items as they are.
void ApplyBindItems(XFAFormFieldImpl& field, XFANodeImpl& bindItems, const xqString& connection);
