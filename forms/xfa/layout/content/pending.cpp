/*
 * Supplies bodies that place nothing for the layout functions and for the position, row, table and
 * splitter classes: they do nothing, or return an empty, false or null result, and only the two
 * splitting functions hand their node back. Several of these are also defined in layouts.cpp,
 * position_layout.cpp and row_layout.cpp, so one program can link either these or those, not both.
 */
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/position_layout.h"
#include "forms/xfa/layout/content/row_layout.h"
#include "forms/xfa/layout/content/splitter.h"
#include "forms/xfa/layout/content/table_layout.h"

// Nothing is placed yet.

std::optional<XFALayoutStrategy> GetXFALayoutStrategy(XFANodeImpl&)
{
    return {};
}
XFALayoutStrategy GetEffectiveXFALayoutStrategy(XFANodeImpl&, const XFALayoutPass&)
{
    // Gives the enumerator whose value is zero, whatever the node says.
    return {};
}
std::unique_ptr<XFABaseLayout> CreateXFALayout(XFALayoutStrategy, XFALayoutPass&, XFABaseLayout*)
{
    // The pointer is null here, so a caller can't lay anything out through it.
    return {};
}
void XFAPositionLayout::startNewPiece(XFALayoutPageState&, XFABaseLayout&) { }
void XFAPositionLayout::addChildPiece(const XFALayoutObj&) { }
void XFAPositionLayout::layoutChild(XFALayoutPageState&, XFANodeImpl&) { }
void XFAPositionLayout::layoutLeaf(XFALayoutPageState&) { }
void XFAPositionLayout::layoutContainer(XFALayoutPageState&) { }
void XFAPositionLayout::setCurrentPiece(const XFALayoutNode&) { }
void XFAPositionLayout::finishPiece(bool) { }
void XFAPositionReLayout::relayout(XFALayoutNodeImpl&) { }
XFAColumnWidths XFAColumnWidths::of(XFANodeImpl&)
{
    return {};
}
bool XFARowLayout::relayoutRow(XFALayoutNodeImpl&, const XFAColumnWidths&)
{
    return false;
}
bool XFARowLayout::takesPartInLayout(XFANodeImpl&)
{
    return false;
}
void XFARowLayout::layoutContainer(XFALayoutPageState&) { }
void XFATableLayout::startNewPiece(XFALayoutPageState&, XFABaseLayout&) { }
auto XFATableLayout::checkOverflow(const XFALayoutObj&) -> std::optional<xqMeasurement>
{
    return {};
}
void XFATableLayout::layoutChild(XFALayoutPageState&, XFANodeImpl&) { }
bool XFATableLayout::canSplit(XFANodeImpl&)
{
    return false;
}
void XFATableLayout::layoutContainer(XFALayoutPageState&) { }
void XFATableLayout::placeLeader(XFALayoutPageState&, XFALeaderKind, XFANodeImpl&, bool) { }
auto XFATableLayout::measureNode(XFANodeImpl&) -> XFALayoutReferences::Size
{
    return {};
}
xqMeasurement XFALayoutSplitter::findSplitHeight(XFALayoutNodeImpl&, const xqMeasurement&)
{
    return {};
}
XFALayoutSplitter::Pieces XFALayoutSplitter::split(XFALayoutNodeImpl& node, const xqMeasurement&)
{
    // The node is taken out first and then returned whole as the second piece. The first piece is
    // null, so no part of it stays before the cut.
    node.remove();
    return {nullptr, &node};
}
std::vector<XFALayoutNode> XFALayoutSplitter::splitAtPageBreaks(XFALayoutNodeImpl& node)
{
    // The list is never empty: it holds the node itself, uncut.
    return {&node};
}
