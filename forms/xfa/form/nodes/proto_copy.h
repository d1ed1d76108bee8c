#pragma once

#include "forms/xfa/dom/node/node_ref.h"

// A copy that stands nowhere and needs nothing else: what the node inherits, and the locale that
// holds where it stands, are the copy's own. Null for a node without a model.
XFANode CreateProtoCopy(const XFANode& node);
