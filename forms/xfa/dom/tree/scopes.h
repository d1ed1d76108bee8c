#pragma once

#include "forms/xfa/dom/tree/tree.h"

// The scope of a tree that has a parent.
XFATreeImpl& ScopeOf(const XFATreeImpl& tree);

// Called whenever a tree gets or loses its parent, or changes its name or transparency.
void ForgetXFAScopes();
