#pragma once

#include "forms/xfa/dom/node/node.h"

bool IsXFACheckBox(XFANodeImpl& node);
bool HasOwnAssist(const XFANode& field); // which says how it is called
xqString GetNamingCaption(const XFANode& field); // empty for a sign alone, as that of a currency
bool IsNamelessField(XFANodeImpl& node); // a field or group without either of them
