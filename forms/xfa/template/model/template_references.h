#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// The subform or subform set that "#id" or an expression names; else null. XFAError::basedOnItself
// for an ancestor.
XFAProtoableNodeImpl* ResolveSubformReference(XFANodeImpl& node, const xqString& reference,
    XFANodeImpl& context, const SOMOptions& options = {});

// The page set of the nearest subform that has one, the node included; else null.
XFANodeImpl* FindEnclosingPageSet(XFANodeImpl& node);
// An expression in the attribute becomes "#id". Logs XFAError::danglingReference when it leads
// nowhere.
void ConvertSOMReferenceToID(XFANodeImpl& node, XFATag attribute, XFANodeImpl* context);
