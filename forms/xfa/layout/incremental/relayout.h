#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class XFALayoutPass;

// Repairs in place what has changed since the last pass. False asks for a full one: pages would
// break elsewhere. What was repaired till then stays.

enum class XFAPagePart { body, pageArea }; // what flows in its content areas, and what doesn't
bool RelayoutXFAPage(XFALayoutPass& layout, XFALayoutNodeImpl& page, XFAPagePart part);
// A single one, wherever it stands.
bool RelayoutXFAFieldOrDraw(XFALayoutPass& layout, XFALayoutNodeImpl& node);

// What stands on the page itself, made anew, in front of its content areas.
void RebuildXFAPageContent(XFALayoutPass& layout, XFALayoutNodeImpl& page);

// A container laid out by itself, whole, and standing nowhere; null when nothing comes of it.
XFALayoutNode LayoutXFAFormNode(XFALayoutPass& layout, XFANodeImpl& formNode);
