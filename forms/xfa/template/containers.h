#pragma once

#include "forms/xfa/dom/node/node.h"

// The strictest of a container and those around it.
XFAAccess GetXFAEffectiveAccess(XFANodeImpl& container);
XFAPresence GetXFAEffectivePresence(XFANodeImpl& container);
