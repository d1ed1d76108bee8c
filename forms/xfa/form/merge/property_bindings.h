#pragma once

#include "forms/xfa/dom/node/node.h"

// Applies the "setProperty" and "bindItems" elements of a form's container that name the
// connection, or for the empty one those that name none. Items without a connection follow their
// data from then on. What is missing is passed over.
void ApplyConnectionBindings(XFANodeImpl& container, const xqString& connection, XFADepth depth);

// Sets what the expression names in the container; XFAError::propertyNotSettable when that is
// nothing, or outside.
void SetPropertyByPath(XFANodeImpl& container, const xqString& target, const xqString& value);
