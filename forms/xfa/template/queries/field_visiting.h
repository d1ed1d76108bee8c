#pragma once

#include "forms/xfa/dom/node/node_ref.h"

#include <functional>

// Answers whether to go on. It may change the form: what it removes or adds is not visited.
using XFAFieldVisitor = std::function<bool(XFANodeImpl& field)>;

// The fields of a form at and below a container, in their order. False when the visitor has ended
// the walk.
bool VisitFormFields(const XFANode& container, const XFAFieldVisitor& visitor);
// False also without a node, and during another such walk.
bool VisitFormFieldsGuarded(const XFANode& container, const XFAFieldVisitor& visitor);
