#pragma once

#include "forms/xfa/dom/node/node_ref.h"

#include <functional>
#include <vector>

class piDocumentContext;

// The nodes and all below them, until the visitor answers false. False also during another walk.
bool VisitFormNodes(const std::vector<XFANode>& nodes, const std::function<bool(XFANode)>& visitor);

// The field of a form on which the keyboard acts; an empty node for none.
void SetXFAFocusNode(piDocumentContext& form, const XFANode& node);
