#pragma once

#include "forms/xfa/layout/flow/base_layout.h"

// The node's "layout", or nothing for what has no such attribute: a field, a draw, an area.
std::optional<XFALayoutStrategy> GetXFALayoutStrategy(XFANodeImpl& node);
// Which of them counts: without any, and for "rl-tb" in older forms, it is "position".
XFALayoutStrategy GetEffectiveXFALayoutStrategy(XFANodeImpl& node, const XFALayoutPass& layout);

// Whether its author has given places to what stands in it. Leaders and trailers whose contents
// have some are positioned by them, whatever their "layout" says.
bool HasXFAPlaces(XFANodeImpl& container);

// The layout for an object that is placed so: flowed, positioned or as a table. Rows are only made
// by tables, and are positioned here. Never null.
std::unique_ptr<XFABaseLayout> CreateXFALayout(
    XFALayoutStrategy strategy, XFALayoutPass& layout, XFABaseLayout* parent);
