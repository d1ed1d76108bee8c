/*
 * Places children into the current content area and decides where they go when they overflow it.
 * placeChild cuts a child at its page breaks and hands each piece to placeLaidOut, which measures
 * it and asks shouldLeaveArea whether to go on to the next area. Nodes that must stay with what
 * follows are gathered in keepChain_; they are taken out before a break and put in again behind
 * it. A container that holds nothing but such nodes passes the question to its parent, so a keep
 * can reach over several levels. lookAhead fills roomAhead_, on which the later decisions rest.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/splitter.h"
#include "forms/xfa/layout/flow/flow_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/model/template_model.h"

#include <algorithm>

// What becomes of a child that doesn't fit: it moves to the next content area, with those that are
// kept together with it; it is cut; or it is placed here all the same, and hangs out.

bool XFAFlowLayout::isHeading(XFANodeImpl& node) const
{
    XFANodeImpl* const design = GetXFATemplateNode(node);
    XFANodeImpl* const container = node.getParent();
    if (node.getTag() != XFATag::subform || !design || !container
        || !design->isPropertySpecified(XFATag::id))
        return false;
    // A subform is a heading if a leader reference of its container names its template's id:
    // "#head" matches the id "head". An id that isn't specified in the template never matches.
    const auto leaders = getLayout().getReferences().getEntries(*container, XFATag::leader);
    const xqString reference = xqString("#").append(design->getText(XFATag::id));
    return leaders
        && std::ranges::count(*leaders, reference, &XFALayoutReferenceList::Entry::reference) > 0;
}

bool XFAFlowLayout::staysIntact(XFANodeImpl& container) const
{
    // A heading counts as intact even without a keep element.
    XFANodeImpl* const keep = container.peekElement(XFATag::keep);
    return (keep && keep->getText(XFATag::intact) == "contentArea"_xq) || isHeading(container);
}

bool XFAFlowLayout::isPlacedAsBefore() const
{
    // Where this holds, children aren't cut at page breaks, what overflows always leaves the area
    // unless it is forced, and a chained child moves whole instead of being cut.
    return getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout)
        && !getLayout().hasLayoutOverride(XFALayoutOverride::streamLineLayout);
}

void XFAFlowLayout::placeClipped(
    XFALayoutPageState& state, XFALayoutObj object, const xqMeasurement& overflow)
{
    // The object counts only with what fits: a height of 10 with an overflow of 3 takes up 7. The
    // note reaches all parents, and from then on shouldLeaveArea keeps overflowing children here,
    // except where isPlacedAsBefore holds.
    object.height -= overflow;
    noteForcedOverflow(*object.node->getFormNode());
    placeObject(state, object);
}

void XFAFlowLayout::placeChild(XFALayoutPageState& state, XFANodeImpl& child, bool isForced)
{
    const XFALayoutNode node = layoutChildNode(state, child);
    if (!node)
        return;
    std::vector<XFALayoutNode> pieces{node};
    if (!isPlacedAsBefore() && !isRestricted(noBreaks) && !isHidden(child) && node->getBoxModel()
        && node->getBoxModel()->hasPageBreak())
        pieces = XFALayoutSplitter(*this, getLayout()).splitAtPageBreaks(*node);
    // Each piece but the first begins behind a page break, so it goes to the next area even if
    // there is room here.
    for (const XFALayoutNode& piece : pieces)
        placeLaidOut(state, piece, isForced, piece != pieces.front());
    // What follows the child will stand next to its last piece, so that is the one to be kept.
    trackKeepChain(*node->getLastPiece());
}

void XFAFlowLayout::placeLaidOut(
    XFALayoutPageState& state, const XFALayoutNode& node, bool isForced, bool startsWithBreak)
{
    const XFALayoutObj object(node);
    std::optional<xqMeasurement> overflow = checkOverflow(object);
    // The flag has to be cleared before the reservation is renewed, and the overflow measured
    // after that, as the decisions below rest on the new result.
    if (overflow && isPlacingLast_ && !isInsertingLeader() && !isInsertingTrailer()) {
        isPlacingLast_ = false;
        renewTrailerReservation();
        overflow = checkOverflow(object);
    }
    // lookAhead can return without setting this, and the room found for an earlier child must not
    // decide here.
    roomAhead_.reset();
    if (overflow && !isForced && !startsWithBreak && bringKeptEnd(state, *node, *overflow))
        overflow = checkOverflow(object);
    // Being forced outweighs a page break and any keep. It is noted as a forced overflow even if
    // everything fits.
    if (isForced) {
        placeClipped(state, object, overflow.value_or(xqMeasurement()));
    } else if (startsWithBreak || (overflow && shouldLeaveArea(state, *node, *overflow))) {
        // The node must hang nowhere while the area changes, since it or its pieces get a new
        // parent afterwards.
        if (node->getParent())
            node->remove();
        if (XFALayoutSplitter(*this, getLayout()).mayCut(*node)
            && !(isPlacedAsBefore() && isChained(*node->getFormNode())))
            splitOverAreas(state, object, overflow.value_or(xqMeasurement()), startsWithBreak);
        else
            moveToNextArea(state, object);
    } else if (overflow) {
        placeClipped(state, object, *overflow);
    } else {
        placeObject(state, object);
    }
}

bool XFAFlowLayout::isChained(XFANodeImpl& node)
{
    // Objects in one line belong together whatever their keeps say, so standing beside others is
    // enough.
    return !isRestricted(keepsSuspended) && !keepChain_.isEmpty()
        && (isBesideOthers_ || isKeptTogether(previousForm_.get(), node));
}

// Before the first child, and what is kept with that, stands what its container is kept with.
xqMeasurement XFAFlowLayout::getHeightKeptWith(XFANodeImpl& child)
{
    const bool chained = isChained(child);
    const xqMeasurement height = !chained ? xqMeasurement()
        : isBesideOthers_                 ? keepChain_.getHeightAboveLastLine()
                                          : keepChain_.getHeight();
    // If the container holds only what is kept with the child, the whole of it moves, and what the
    // parent keeps with it counts too. With 5 in this chain and 4 in the parent's, the result is
    // 9. A first child without a chain asks the parent in the same way.
    return container_.getCount() == (chained ? keepChain_.getVisibleCount() : 0) && getParent()
        ? height + getParent()->getHeightKeptWith(*getNode())
        : height;
}

void XFAFlowLayout::partFromKept(XFANodeImpl& child)
{
    // Follows the same path as getHeightKeptWith, but stops at the first level that has something
    // to part from. Beside others only what stands above the line is let go, since the line itself
    // can't be parted.
    const bool chained = isChained(child);
    if (chained && !isBesideOthers_)
        keepChain_.clear();
    else if (chained && keepChain_.getHeightAboveLastLine() > xqMeasurement())
        keepChain_.clearAboveLastLine();
    else if (container_.getCount() == (chained ? keepChain_.getVisibleCount() : 0) && getParent())
        getParent()->partFromKept(*getNode());
}

bool XFAFlowLayout::shouldLeaveArea(
    XFALayoutPageState& state, XFALayoutNodeImpl& node, const xqMeasurement& overflow)
{
    // This comes before all returns because it also fills roomAhead_.
    const NextArea next = lookAhead(state, node);
    if (isPlacedAsBefore())
        return true;
    if (hasForcedOverflow_)
        return false;
    XFANodeImpl& formNode = *node.getFormNode();
    const xqMeasurement height = node.getHeight(), shown = height - overflow;
    XFALayoutSplitter splitter(*this, getLayout());
    // With a height of 10 of which 6 can be shown here, the child leaves for an area with room for
    // 8, as that shows more. With room for 5 it goes on to the tests below.
    if (next.hasRoom) {
        // Behind a repeated header, the next one may have no more room than this one.
        if (!roomAhead_ || height <= *roomAhead_ || shown < *roomAhead_)
            return true;
    } else if ((IsXFARow(formNode) || staysIntact(formNode)) && isChained(formNode)
        && height + next.reserved - next.kept <= next.height) {
        // No content area holds all that are kept together: they part where this one ends. What
        // sticks out a little and can still be read stays, and isn't cut.
        const bool isRow = IsXFARow(formNode);
        // An overflow of 2 out of 10 is little, as 8 is not above 10; with 3 it is 12, and the
        // child leaves. Those kept with it then stay behind, so their height is added to the room
        // ahead.
        if (overflow * 4 > height || (!isRow && splitter.losesContent(node, shown))) {
            partFromKept(formNode);
            *roomAhead_ += next.kept;
            return true;
        }
        // A row that sticks out only a little isn't settled yet: it may still be cut below.
        if (!isRow)
            return false;
    }
    const bool isEmpty = state.isContentAreaEmpty();
    // Leaving is worthwhile if a cut is possible at what fits here or, when something already
    // stands in this area, at the room of the next one.
    if (splitter.mayCut(node)
        && (splitter.findSplitHeight(node, shown) > xqMeasurement()
            || (!isEmpty && roomAhead_
                && splitter.findSplitHeight(node, *roomAhead_) > xqMeasurement())))
        return true;
    // With nothing kept, a child that can be split leaves only if none of it shows and the area
    // isn't empty. One that can't be split also leaves an empty area when none of it shows, and
    // otherwise only if lines would be lost.
    if (next.kept == xqMeasurement())
        return canSplit(formNode)
            ? !isEmpty && shown <= xqMeasurement()
            : shown <= xqMeasurement() || (!isEmpty && splitter.losesLines(node, shown));
    return leavesKeptBehind(state, node, shown, next);
}

// What the containers around a child need for themselves in each content area.
xqMeasurement XFAFlowLayout::getHeightOfInsets() const
{
    xqMeasurement height;
    // Adds up what lies around the content at each level: a piece of 50 with content of 46 in one
    // of 60 with content of 58 needs 4 + 2 = 6.
    for (const XFABaseLayout* layout = this; layout; layout = layout->getParent())
        if (const XFALayoutNode piece = layout->getLastPiece())
            height += piece->getHeight() - piece->getContentExtent().getHeight();
    return height;
}

// No content area holds what is kept together, and what can't be seen here would be lost.
bool XFAFlowLayout::leavesKeptBehind(XFALayoutPageState& state, XFALayoutNodeImpl& node,
    const xqMeasurement& shown, const NextArea& next)
{
    XFALayoutSplitter splitter(*this, getLayout());
    if (!roomAhead_ || state.isContentAreaEmpty() || !splitter.losesContent(node, shown))
        return false;
    // If those kept stay behind, their height becomes free: 20 ahead and 5 kept give 25.
    const xqMeasurement room = *roomAhead_ + next.kept;
    // The larger room holds during the test and is put back if the child neither fits into it nor
    // can be cut there. On success it stays, and the child parts from its keep.
    const std::optional<xqMeasurement> before = std::exchange(roomAhead_, room);
    if (node.getHeight() > room
        && !(splitter.mayCut(node) && splitter.findSplitHeight(node, room) > xqMeasurement())) {
        roomAhead_ = before;
        return false;
    }
    partFromKept(*node.getFormNode());
    return true;
}

auto XFAFlowLayout::lookAhead(XFALayoutPageState& state, XFALayoutNodeImpl& node) -> NextArea
{
    NextArea next;
    if (!state.getContentArea() || !getLayout().getPageIterator())
        return next;
    // What is kept is part of what is reserved; shouldLeaveArea subtracts it again to see whether
    // the child alone would fit.
    next.kept = next.reserved = getHeightKeptWith(*node.getFormNode());
    next.reserved += getHeightOfInsets();
    XFAContentAreaImpl* area = peekContentArea(state, getOverflowTarget());
    if (!area)
        return next;
    next.height = GetXFABoxLength(area->getHeight()) + xfaFitTolerance;
    if (reservedTrailer_ && !isInsertingTrailer())
        next.reserved += reservedTrailer_->height;
    next.hasRoom = node.getHeight() + next.reserved <= next.height;
    roomAhead_ = next.height - next.reserved;
    // hasRoom is settled before the leaders below are taken off, so it can be true although
    // roomAhead_ is smaller than the child. With 100 in all, 30 reserved and a leader of 10, a
    // child of 65 has room by the first measure, but only 60 ahead.
    if (!wantsOverflowLeader(node.getFormNode().get()))
        return next;
    if (const XFANode leader = findLeader(XFALeaderKind::leader, XFALeaderOwner::overflow, true))
        *roomAhead_ -= measureNode(*leader).height;
    XFAFlowLayout& repeating = findFlowThatRepeats(XFALeaderKind::leader);
    if (const XFANode leader = repeating.findOwnLeaderRow())
        *roomAhead_ -= repeating.getParent()->measureHeadings(*leader);
    return next;
}

// Whether the container that was laid out as a whole must part, as neither this content area nor
// the next can hold it.
bool XFAFlowLayout::holdsTooMuch(XFALayoutPageState& state, XFALayoutNodeImpl& container)
{
    // A container with a previous piece has parted already, so the question no longer arises.
    if (!staysIntact(*container.getFormNode()) || container.getPreviousPiece()
        || isInsertingLeader() || isInsertingTrailer() || !checkOverflow(XFALayoutObj(&container)))
        return false;
    roomAhead_.reset();
    const NextArea next = lookAhead(state, container);
    // What is kept may stay behind, so its height counts as room. If lookAhead found no area, the
    // container isn't held to be too much.
    return roomAhead_ && container.getHeight() > *roomAhead_ + next.kept;
}

void XFAFlowLayout::moveToNextArea(XFALayoutPageState& state, XFALayoutObj object)
{
    // Whether the chain goes along is settled before the break, as the break can change the chain.
    const XFANode formNode = object.node->getFormNode();
    const bool chained = isChained(*formNode);
    if (chained)
        takeKeepChainOut();
    breakToNextArea(state, formNode.get());
    // The chain goes in before the object, so that it stands above it in the new area.
    if (chained)
        putKeepChainIn();
    // fitToArea may change the node's size, so the object is read from it again. What still
    // overflows is left out of the height instead of causing another move.
    state.appendToTop(*object.node);
    fitToArea(*object.node);
    object = XFALayoutObj(object.node);
    if (const auto overflow = checkOverflow(object))
        object.height -= *overflow;
    placeObject(state, object);
}

// Of the first field or draw in it.
static xqMeasurement findEndOfFirst(XFALayoutNodeImpl& node)
{
    // Follows first children down and adds their offsets: a child at 2 that holds a field at 3
    // with a height of 4 ends at 9.
    XFALayoutNodeImpl* const first = node.getFirstChild();
    return first ? first->getY() + findEndOfFirst(*first) : node.getHeight();
}

void XFAFlowLayout::splitOverAreas(XFALayoutPageState& state, XFALayoutObj object,
    const xqMeasurement& overflow, bool startsWithBreak)
{
    const XFANode formNode = object.node->getFormNode();
    XFALayoutSplitter splitter(*this, getLayout());
    XFALayoutNode node = object.node;
    bool chained = !startsWithBreak && isChained(*formNode);
    xqMeasurement remaining = overflow;
    // A piece that nothing can be cut from gets one more content area, and is placed there.
    int failures = 0;
    // A frame can be cut again and again while all that it holds moves on, as a photo does that is
    // higher than any page. That is placed where it has come to, and what follows it goes on.
    constexpr int mostEmptyPieces = 4;
    int emptyPieces = 0;
    // A piece that begins behind a break skips the cut in the first round only: it goes to the
    // next area whole and can be cut there.
    for (bool skipsCut = startsWithBreak, goesOn = true; node && goesOn; skipsCut = false) {
        XFALayoutNode rest = node;
        if (!skipsCut) {
            // Stuck means two rounds without progress, at least one of them with an empty piece.
            // The cut then goes no higher than the end of the first field: with room for 5 and an
            // end at 9 it is made at 9, and the 4 too many are taken off the piece's height.
            const bool isStuck = emptyPieces > 0 && failures + emptyPieces > 1;
            const xqMeasurement room = object.height - remaining;
            const auto [upper, lower]
                = splitter.split(*node, isStuck ? std::max(room, findEndOfFirst(*node)) : room);
            rest = lower;
            if (upper) {
                XFALayoutObj piece(upper);
                if (const auto below = isStuck ? checkOverflow(piece) : std::nullopt)
                    piece.height -= *below;
                placeObject(state, piece);
                // Once a piece stands here, those kept have their company and don't move on.
                chained = false;
                // A rest as high as before means that the piece took nothing along. Going from 10
                // to 7 is progress and sets the count back to 0.
                const bool isSmaller = !rest || XFALayoutObj(rest).height < object.height;
                emptyPieces = isSmaller ? 0 : emptyPieces + 1;
            } else if (++failures > 1) {
                // This is the second failure, so what is left stays in this area and is placed
                // below.
                node = rest;
                break;
            }
        }
        if (!rest) {
            node = nullptr;
            break;
        }
        if (chained) {
            takeKeepChainOut();
            breakToNextArea(state, formNode.get());
            putKeepChainIn();
            chained = false;
        } else {
            // The keeps are suspended for this break alone, so that it doesn't draw along what
            // stands above the piece just placed.
            const Restricting suspended(*this, keepsSuspended);
            breakToNextArea(state, formNode.get());
        }
        node = rest;
        object = XFALayoutObj(node);
        const auto left = checkOverflow(object);
        remaining = left.value_or(xqMeasurement());
        // The loop ends as soon as the rest fits, should stay, or has left too many empty pieces.
        goesOn = left && emptyPieces < mostEmptyPieces && shouldLeaveArea(state, *node, *left);
    }
    // Nothing is left over if the last cut took all of it, and its pieces are placed already.
    if (!node)
        return;
    object = XFALayoutObj(node);
    // After giving up, the rest counts only with what fits, so that the following children go on
    // from the area's end.
    if (failures > 1 || emptyPieces == mostEmptyPieces)
        if (const auto left = checkOverflow(object))
            object.height -= *left;
    placeObject(state, object);
}

void XFAFlowLayout::noteForcedOverflow(XFANodeImpl& node)
{
    hasForcedOverflow_ = true;
    if (getParent())
        getParent()->noteForcedOverflow(node);
}

bool XFAFlowLayout::canSplit(XFANodeImpl& node)
{
    // Leaders and trailers are put in whole, and so is a heading.
    return !isInsertingLeader() && !isInsertingTrailer() && XFABaseLayout::canSplit(node)
        && !isHeading(node);
}

// "pageArea" counts as none: there is no such thing here.
bool XFAFlowLayout::keeps(XFANodeImpl& node, XFATag side)
{
    XFANodeImpl* keep = node.peekElement(XFATag::keep);
    // A keep element of its own decides alone, even against a container that is kept intact; only
    // without one does the container's state apply.
    return keep ? keep->getText(side) == "contentArea"_xq : isKeptIntact_;
}

bool XFAFlowLayout::readKeepIntact()
{
    // A container that must part gives up being intact, unless breaks are forbidden here anyway.
    return !isItselfRestricted(partsAnyway) && staysIntact(*getNode())
        && (isRestricted(noBreaks) || !isParted(*getNode()));
}

bool XFAFlowLayout::isKeptWithNext(XFANodeImpl& node)
{
    // The leader put in before the first child is kept with it without any keep element.
    return &node == bookendLeader_.get() || keeps(node, XFATag::next);
}

bool XFAFlowLayout::isKeptTogether(XFANodeImpl* previous, XFANodeImpl& node)
{
    if (previous && isKeptWithNext(*previous))
        return true;
    // A hidden field joins whatever stands before it, so it doesn't end a chain between visible
    // children.
    if (node.isKindOf(classField) && isHidden(node)
        && !getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout))
        return true;
    return keeps(node, XFATag::previous);
}

void XFAFlowLayout::joinKeepChain(XFALayoutPageState& state, XFANodeImpl& child)
{
    // This has to be reset first, as isChained would otherwise answer for the child before.
    isBesideOthers_ = false; // until it is tried
    if (isRestricted(keepsSuspended) || !takesPartInLayout(child) || !previousForm_)
        return;
    // The previous child joins late, since only now is it known that this one wants to be kept
    // with it. Where objects stand in lines it joins in any case, as this child may come to stand
    // beside it.
    if (!keepChain_.holds(*previousForm_)
        && (container_.mode != FlowContainer::Mode::topToBottom
            || isKeptTogether(previousForm_.get(), child)))
        keepChain_.append(previousNode_, isHidden(*previousForm_));
    // A break came between them: what stands before goes with the child.
    const XFALayoutNode top = state.getTopNode();
    if (isKeptTogether(previousForm_.get(), child) && top
        && previousNode_->getParent() != top.get()) {
        // Taking the chain out and putting it in again moves it from the old piece to the current
        // one.
        takeKeepChainOut();
        putKeepChainIn();
    }
}

void XFAFlowLayout::trackKeepChain(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    const bool isInserting = isInsertingLeader() || isInsertingTrailer();
    // Taken over in any case, so that it can't pass for the next child's. It ends with this call
    // unless chainLayouts_ keeps it.
    std::unique_ptr<XFAFlowLayout> nested = std::move(nestedLayout_);
    if (!isRestricted(keepsSuspended)) {
        const bool isTogether = isBesideOthers_ || isKeptTogether(previousForm_.get(), formNode);
        // A child that isn't kept with the one before ends the chain; a leader or trailer doesn't.
        if (!isInserting && !isTogether) {
            keepChain_.clear();
            chainLayouts_.clear();
        }
        if (nested && !isKeptIntact_)
            chainLayouts_.push_back(std::move(nested));
        // If A is kept with the next, A joins, and B joins as it follows A. If C isn't kept with
        // B, the chain is cleared before C is looked at.
        if (isKeptWithNext(formNode) || (previousForm_ && isTogether))
            keepChain_.append(&node, isHidden(formNode), isBesideOthers_);
        // A hidden child doesn't become the previous one, so a keep between two visible children
        // reaches across it, except in the v27 layout.
        if (!isHidden(formNode)
            || getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout)) {
            previousForm_ = &formNode;
            previousNode_ = &node;
        }
    }
    if (!isInserting)
        endChildOverflowScope();
}

// What stands above the first child is its heading.
void XFAFlowLayout::keepLeaderWithNext()
{
    if (isPlacedAsBefore() || isRestricted(positioned) || isRestricted(keepsSuspended))
        return;
    // All that stands in the piece so far becomes the chain. The last node ends up as
    // bookendLeader_, which isKeptWithNext then accepts.
    for (XFALayoutNodeImpl* node : pieces_.back()->children()) {
        keepChain_.append(node, isHidden(*node->getFormNode()));
        previousNode_ = node;
        previousForm_ = bookendLeader_ = node->getFormNode();
    }
}

void XFAFlowLayout::forgetPrevious()
{
    previousForm_ = nullptr;
    previousNode_ = nullptr;
    keepChain_.clear();
}

bool XFAFlowLayout::holdsOnlyKept()
{
    const XFALayoutNodeImpl* first = pieces_.empty() ? nullptr : pieces_.back()->getFirstChild();
    // A repeated header outside the chain is allowed as one more object: two visible kept ones and
    // a header make three. An empty chain still allows one.
    const bool hasHeader = first && !keepChain_.holds(*first->getFormNode())
        && isOverflowLeader(*first->getFormNode());
    // What follows a single object may yet ask to be kept with it.
    return container_.getCount()
        <= std::max(keepChain_.getVisibleCount(), std::size_t{1}) + hasHeader
        && XFABaseLayout::holdsOnlyKept();
}

void XFAFlowLayout::forgetKept()
{
    forgetPrevious();
    XFABaseLayout::forgetKept();
}

namespace {

// Whether the node has another size now. Columns have the same widths everywhere.
bool endLinesAnew(XFALayoutPass& layout, XFALayoutNodeImpl& node)
{
    using enum XFALayoutStrategy;
    auto* const container = castObject<XFAContainerImpl>(node.getFormNode().get());
    const auto strategy = container ? GetXFALayoutStrategy(*container) : std::nullopt;
    // Only these three strategies are gone into, and a split node is left as it was cut.
    if ((strategy != tb && strategy != lrTb && strategy != rlTb) || node.isSplit())
        return false;
    // A flow from top to bottom isn't outdated by itself, only through a child whose size has
    // changed.
    bool isOutdated = strategy != tb && container->isWidthGrowable();
    // Children come first, as their new sizes go into this node's lines. The operator doesn't stop
    // early, so each child is reached.
    for (XFALayoutNodeImpl* child : node.children())
        isOutdated |= endLinesAnew(layout, *child);
    if (!isOutdated)
        return false;
    const xqMeasurement width = node.getWidth(), height = node.getHeight();
    XFAFlowReLayout(layout).relayout(node);
    return node.getWidth() != width || node.getHeight() != height;
}

}

void XFAFlowLayout::fitToArea(XFALayoutNodeImpl& node)
{
    // Without a known width from before there is nothing to compare, and with an equal one the
    // lines still hold.
    if (areaWidthBefore_ > xqMeasurement() && areaWidth_ != areaWidthBefore_)
        endLinesAnew(getLayout(), node);
}

void XFAFlowLayout::takeKeepChainOut()
{
    std::vector<XFALayoutNode> left;
    for (const XFALayoutNode& node : keepChain_.nodes()) {
        if (!node->getParent())
            continue;
        // The parent is held before the node is removed, as it can't be asked for afterwards. Each
        // piece is noted once, however many nodes leave it.
        const XFALayoutNode piece = node->getParent();
        node->remove();
        if (std::ranges::find(left, piece) == left.end())
            left.push_back(piece);
    }
    for (const XFALayoutNode& piece : left)
        rearrange(*piece);
    dropEmptyPieces();
    // The container still counts the removed nodes, so it is filled again from the last piece.
    if (!pieces_.empty())
        fill(container_, *pieces_.back(), true, true);
}

void XFAFlowLayout::dropEmptyPieces()
{
    bool drops = false;
    // Looks at the piece before the current one, which may have lost all its children with the
    // chain. The current piece stays even if it is empty, as the chain goes into it.
    while (getParent() && pieces_.size() > 1 && !pieces_[pieces_.size() - 2]->getFirstChild()) {
        const XFALayoutNode piece = pieces_[pieces_.size() - 2];
        piece->unlinkPiece();
        if (piece->getParent())
            piece->remove();
        pieces_.erase(pieces_.end() - 2);
        drops = true;
    }
    // The parent's piece may have held nothing but the one dropped, so the question goes up.
    if (drops)
        getParent()->dropEmptyPieces();
}

void XFAFlowLayout::putKeepChainIn()
{
    if (pieces_.empty())
        return;
    for (const XFALayoutNode& node : keepChain_.nodes()) {
        pieces_.back()->appendChild(*node);
        // Must come before addObject, which is given the node's size as it is by then.
        fitToArea(*node);
        addObject(XFALayoutObj(node));
    }
}

bool XFAFlowLayout::isPreviousKeptWithNested()
{
    return !keepChain_.isEmpty() && !isRestricted(keepsSuspended) && previousForm_
        && (isBesideOthers_ || isKeptWithNext(*previousForm_)
            || (nestedChild_ && isKeptTogether(previousForm_.get(), *nestedChild_)));
}

XFAFlowLayout* XFAFlowLayout::findDivided()
{
    // If all that stands here moves along, this container isn't divided itself, and the question
    // goes to the base class. With two objects, of which only one is kept, it is this one.
    const std::size_t moving = isPreviousKeptWithNested() ? keepChain_.getVisibleCount() : 0;
    XFAFlowLayout* const divided = pieces_.size() == 1 && container_.getCount() == moving
        ? XFABaseLayout::findDivided()
        : this;
    nextBeginsAnew_ = divided != nullptr;
    return divided;
}

bool XFAFlowLayout::partsFromKeepChain()
{
    // The note from findDivided holds for one call only.
    const bool beginsAnew = std::exchange(nextBeginsAnew_, false);
    if (keepChain_.isEmpty() || isRestricted(keepsSuspended) || !previousForm_)
        return true;
    bool moves = isPreviousKeptWithNested();
    if (moves && !beginsAnew
        && !getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout)) {
        // What is being cut has left a piece behind it: they are still together there.
        const XFALayoutNodeImpl* next = previousNode_->getNextSibling();
        // Hidden nodes are passed over, as the piece left behind is looked for in the next visible
        // one.
        while (next && isHidden(*next->getFormNode()))
            next = next->getNextSibling();
        moves = !(next && next->getNextPiece());
    }
    // A chain that stays behind has done its work and is cleared, though not in the v28 layout.
    // The result is true when nothing moves along.
    if (!moves && !getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v28Layout))
        keepChain_.clear();
    return !moves;
}
