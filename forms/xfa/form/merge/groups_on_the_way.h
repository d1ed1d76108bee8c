#pragma once

#include "forms/xfa/data/nodes/data_node.h"

// "$.Amount.currency" makes a group "Amount" where the data have none yet. When a field asks for
// the amount itself later, that was a value all along, and the currency is its attribute.

// Whether the node, which a reference has just made, stands in a group that it alone needs.
bool IsAloneInGroup(XFADataNodeImpl& made);
// What the container binds to: the data, or the value that such a group becomes for it.
XFANode TakeFromTheWay(XFANodeImpl& container, XFANodeImpl& data);
