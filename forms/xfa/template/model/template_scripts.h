#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

struct TemplateScriptRecord final : xqObjImpl {
    xqString contentType;
    xqString text;
    XFANode node; // the container; of a script object, the script
    xqString ref; // of an event
    XFAActivityCode kind = XFAActivityCode::none;
};

// Collects the scripts of the containers in the subtree. An empty type takes all.
void CollectTemplateScripts(XFANodeImpl& root, XFAListImpl& scripts, const xqString& contentType);

// The child of the node, or of the first of its prototypes, that stands in a template; else null.
XFANodeImpl* GetTemplateProperty(XFANodeImpl& node, XFATag tag, std::size_t occurrence);
