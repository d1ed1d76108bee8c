#pragma once

#include "forms/xfa/dom/node/node.h"

// Applies the "setProperty" and "bindItems" elements of a form's container that name the
// connection, or for the empty one those that name none. Items without a connection follow their
// data from then on. What is missing is passed over.
void ApplyConnectionBindings(XFANodeImpl& container, const xqString& connection, XFADepth depth);

// Sets what the expression names in the container; XFAError::propertyNotSettable when that is
// nothing, or outside.
void SetPropertyByPath(XFANodeImpl& container, const xqString& target, const xqString& value);

// What the node, or the nearest one around it, is bound to; null for none.
XFANodeImpl* FindXFADataAround(XFANodeImpl* node);

// What the reference of a container's "setProperty" or "bindItems" names. It starts where that of
// its "bind" does, unless the container's own data, or the other base, has something of that name.
std::vector<XFANode> ResolveAtContainer(
    XFANodeImpl& container, XFANodeImpl& base, const xqString& reference);
