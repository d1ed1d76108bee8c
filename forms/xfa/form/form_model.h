#pragma once

#include "forms/xfa/dom/node/node_ref.h"

#include <functional>
#include <vector>

class piDocumentContext;

// Puts a form field or exclusion group back to its default value.
void ResetXFAFieldNode(const XFANode& node);

// The nodes and all below them, until the visitor answers false. False also during another walk.
bool VisitFormNodes(const std::vector<XFANode>& nodes, const std::function<bool(XFANode)>& visitor);

// Whether the configuration of the node's model has switched a feature on.
bool IsXFAFeatureFlagSet(const XFANode& node, std::uint64_t flag);

// The field of a form on which the keyboard acts; an empty node for none.
void SetXFAFocusNode(piDocumentContext& form, const XFANode& node);
