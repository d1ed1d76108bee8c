/*
 * Defines members of the layout classes with empty bodies and neutral answers, so that code
 * calling them links while nothing is laid out. Actions return at once, questions are answered
 * with false, and lookups give an empty optional, list or pointer. The two methods that return a
 * reference have no such answer and throw. A program may have only one definition of each member,
 * so this can't be linked together with pages.cpp or references.cpp; a member that gets its body
 * elsewhere has to leave here.
 */
#include "forms/xfa/layout/flow/anonymous_layout.h"
#include "forms/xfa/layout/flow/base_layout.h"
#include "forms/xfa/layout/flow/containers.h"
#include "forms/xfa/layout/flow/flow_layout.h"
#include "forms/xfa/layout/flow/keep_chain.h"
#include "forms/xfa/layout/flow/references.h"

// Nothing flows yet.

void XFAAnonymousLayout::layoutSet(XFALayoutPageState&, XFANodeImpl&) { }
void XFAAnonymousLayout::layoutChild(XFALayoutPageState&, XFANodeImpl&) { }
void XFABaseLayout::layoutNode(XFALayoutPageState&, XFANodeImpl&) { }
// With no restriction reported, suspended keeps and noBreaks don't stop bringKeptEnd at its start;
// its other conditions decide.
bool XFABaseLayout::isRestricted(Restriction) const
{
    return false;
}
void XFABaseLayout::applyBreaksBefore(XFALayoutPageState&, XFANodeImpl&, bool) { }
void XFABaseLayout::applyBreaksAfter(XFALayoutPageState&, XFANodeImpl&, bool) { }
// Doesn't get as far as requireIterator, so starting the first page raises no error and leaves the
// state as it was.
void XFABaseLayout::startFirstPage(XFALayoutPageState&) { }
void XFABaseLayout::advanceTo(XFALayoutPageState&, XFALayoutPagePath, std::size_t, bool) { }
void XFABaseLayout::completePage(XFALayoutPageState&) { }
void XFABaseLayout::breakToOverflowTarget(XFALayoutPageState&, const xqString&) { }
// Null reads as no area to go on to: bringKeptEnd then returns false before it takes out a node.
XFAContentAreaImpl* XFABaseLayout::peekContentArea(XFALayoutPageState&, const xqString&)
{
    return nullptr;
}
void XFABaseLayout::layoutPageContent(XFALayoutPageState&) { }
void XFABaseLayout::startNewPiece(XFALayoutPageState&, XFABaseLayout&) { }
void XFABaseLayout::setActive(bool, bool) { }
// An empty optional is no overflow at all, which is not the same as an overflow of zero.
auto XFABaseLayout::checkOverflow(const XFALayoutObj&) -> std::optional<xqMeasurement>
{
    return {};
}
// With an empty node, bringKeptEnd adds no height for a repeated header.
XFANode XFABaseLayout::findLeader(XFALeaderKind, XFALeaderOwner, bool)
{
    return {};
}
xqString XFABaseLayout::getOverflowTarget()
{
    return {};
}
bool XFABaseLayout::canSplit(XFANodeImpl&)
{
    return false;
}
bool XFABaseLayout::takesPartInLayout(XFANodeImpl&)
{
    return false;
}
bool XFABaseLayout::isSubformSet(XFANodeImpl&)
{
    return false;
}
// Each node counts as visible, so getKeptEnd looks at the position of each child it reaches, and
// bringKeptEnd adds the height of each chain object behind the parted piece.
bool XFABaseLayout::isHidden(XFANodeImpl&)
{
    return false;
}
void XFABaseLayout::prepare() { }
// An empty list, so a loop over the children has no turns.
auto XFABaseLayout::getChildrenToLayOut(XFANodeImpl&) -> std::vector<XFANode>
{
    return {};
}
void XFABaseLayout::skip(XFANodeImpl&) { }
// A reference must refer to an object, so an exception is the only way out. ThrowEngineError
// mustn't return, since running off the end of a function that has a result is undefined.
auto XFABaseLayout::requireIterator() -> XFALayoutPageIterator&
{
    ThrowEngineError(16479);
}
void LayoutContainer::setWidthRange(const xqMeasurement&, const xqMeasurement&) { }
void LayoutContainer::setHeightRange(const xqMeasurement&, const xqMeasurement&) { }
bool LayoutContainer::isWidthFlexible() const
{
    return false;
}
bool LayoutContainer::isHeightFlexible() const
{
    return false;
}
xqMeasurement LayoutContainer::getWidth() const
{
    return {};
}
xqMeasurement LayoutContainer::getHeight() const
{
    return {};
}
xqMeasureRect FlowContainer::getExtent() const
{
    return {};
}
void FlowContainer::addAligned(std::unique_ptr<LayoutObj>, std::optional<XFAHAlign>) { }
// The null pointer may be dropped, as partChain does with the result, but has to be tested before
// use.
auto FlowContainer::removeLast() -> std::unique_ptr<LayoutObj>
{
    return {};
}
void FlowContainer::clear() { }
void FlowContainer::layout() { }
void PositionContainer::add(std::unique_ptr<LayoutObj>) { }
auto PositionContainer::removeLast() -> std::unique_ptr<LayoutObj>
{
    return {};
}
void PositionContainer::clear() { }
void PositionContainer::layout() { }
void XFAFlowLayout::startNewPiece(XFALayoutPageState&, XFABaseLayout&) { }
void XFAFlowLayout::addChildPiece(const XFALayoutObj&) { }
void XFAFlowLayout::setActive(bool, bool) { }
auto XFAFlowLayout::checkOverflow(const XFALayoutObj&) -> std::optional<xqMeasurement>
{
    return {};
}
void XFAFlowLayout::layoutChild(XFALayoutPageState&, XFANodeImpl&) { }
XFANode XFAFlowLayout::findLeader(XFALeaderKind, XFALeaderOwner, bool)
{
    return {};
}
void XFAFlowLayout::noteForcedOverflow(XFANodeImpl&) { }
bool XFAFlowLayout::canSplit(XFANodeImpl&)
{
    return false;
}
// As no two nodes are bound, getKeptEnd stops at the first visible child wholly above the next
// one, unless that is an overflow leader.
bool XFAFlowLayout::isKeptTogether(XFANodeImpl*, XFANodeImpl&)
{
    return false;
}
void XFAFlowLayout::layoutLeaf(XFALayoutPageState&) { }
void XFAFlowLayout::layoutContainer(XFALayoutPageState&) { }
void XFAFlowLayout::prepare() { }
void XFAFlowLayout::finish() { }
void XFAFlowLayout::insertBreakLeader(XFALayoutPageState&, XFANodeImpl&, XFALeaderKind) { }
void XFAFlowLayout::insertLeader(XFALayoutPageState&, XFALeaderKind, XFALeaderOwner, bool) { }
void XFAFlowLayout::placeLeader(XFALayoutPageState&, XFALeaderKind, XFANodeImpl&, bool) { }
bool XFAFlowLayout::hasBookend(XFALeaderKind)
{
    return false;
}
auto XFAFlowLayout::measureNode(XFANodeImpl&) -> XFALayoutReferences::Size
{
    return {};
}
void XFAFlowLayout::renewTrailerReservation() { }
void XFAFlowLayout::beginChildOverflowScope(XFANodeImpl&) { }
void XFAFlowLayout::endChildOverflowScope() { }
void XFAFlowLayout::beginPiece(const XFALayoutNode&, XFALayoutPageState&) { }
void XFAFlowLayout::configure(FlowContainer&, XFALayoutNodeImpl&) { }
void XFAFlowLayout::fill(FlowContainer&, XFALayoutNodeImpl&, bool, bool) { }
void XFAFlowLayout::rearrange(XFALayoutNodeImpl&) { }
void XFAFlowLayout::layoutChildItem(XFALayoutPageState&, XFANodeImpl&, bool) { }
void XFAFlowLayout::placeObject(XFALayoutPageState&, const XFALayoutObj&) { }
void XFAFlowLayout::addObject(const XFALayoutObj&) { }
bool XFAFlowLayout::shouldLeaveArea(XFALayoutPageState&, XFALayoutNodeImpl&, const xqMeasurement&)
{
    return false;
}
void XFAFlowLayout::moveToNextArea(XFALayoutPageState&, XFALayoutObj) { }
void XFAFlowLayout::splitOverAreas(XFALayoutPageState&, XFALayoutObj, const xqMeasurement&, bool) {
}
// No new piece is begun, so moveEndOn appends the rows it took out to the same last piece again,
// in their old order.
void XFAFlowLayout::breakToNextArea(XFALayoutPageState&, XFANodeImpl*) { }
bool XFAFlowLayout::isKeptWithNext(XFANodeImpl&)
{
    return false;
}
void XFAFlowLayout::joinKeepChain(XFALayoutPageState&, XFANodeImpl&) { }
void XFAFlowLayout::trackKeepChain(XFALayoutNodeImpl&) { }
void XFAFlowLayout::forgetPrevious() { }
// Lets findFlowToPart go on to its search for a kept end, provided that there is a piece and no
// fixed height.
bool XFAFlowLayout::readKeepIntact() const
{
    return false;
}
void XFAFlowReLayout::relayout(XFALayoutNodeImpl&) { }
void XFAKeepChain::append(const XFALayoutNode&, bool) { }
void XFAKeepChain::clear() { }
xqString XFALayoutReferenceList::next(bool)
{
    return {};
}
// Null is also the answer in references.cpp for a container that names no leader or trailer, so
// callers have to expect it anyway.
auto XFALayoutReferences::getEntries(XFANodeImpl&, XFATag)
    -> std::shared_ptr<const XFALayoutReferenceList::Entries>
{
    return {};
}
// Throws for the same reason as requireIterator: there is no node to which a reference could be
// returned.
auto XFALayoutReferences::getSample(const xqString&, XFANodeImpl&) -> XFANode&
{
    ThrowEngineError(16479);
}
void XFALayoutReferences::release() { }
