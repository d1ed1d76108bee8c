#pragma once

#include "forms/xfa/dom/node/node.h"

// What "relevant" says of paper.
enum class XFAPrintRelevance { unrestricted, printedOnly, shownOnly };
// "presence" and "relevant" together, numbered as the `display` of a field's script object.
enum class DisplayState { visible, hidden, shownOnly, printedOnly };

inline bool IsNodeInModel(const XFANode& node)
{
    return node && node->getModel();
}

XFAPrintRelevance GetPrintRelevance(const XFANode& node);
// The nearest restriction, from the node upwards.
XFAPrintRelevance GetInheritedPrintRelevance(const XFANode& node);

// Only what is "invisible" itself counts as hidden.
DisplayState GetDisplayState(const XFANode& node);
// All other words of "relevant" are lost.
void SetDisplayState(XFANodeImpl& node, DisplayState state);
