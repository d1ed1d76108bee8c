/*
 * Lays out the children of a form container one after another, and divides the container into
 * pieces where a content area ends. A new layout node becomes the last piece and the top of the
 * page state; children are tried against it, then placed, and its box grows with them. One flow
 * container mirrors the last piece, so both must change together. Flows nest: overflow is also
 * asked of the flows around, and a piece that ends is handed to the parent before the next one
 * begins. At the end each piece is arranged afresh, with a container of its own.
 */
#include "forms/xfa/layout/flow/flow_layout.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/layout_box.h"
#include "forms/xfa/layout/box/widgets/excl_group_box.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/position_layout.h"
#include "forms/xfa/layout/content/row_layout.h"
#include "forms/xfa/layout/content/slave_layout.h"
#include "forms/xfa/layout/content/splitter.h"
#include "forms/xfa/layout/flow/anonymous_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/queries/display_state.h"

namespace {

// A negative maximum stands for no limit, so a computed width must not drop below zero by
// accident.
constexpr xqMeasurement unlimited(MeasureUnit::inch, -1);

// Empty unless the node itself states an alignment, so that a default value is not mistaken for a
// choice.
std::optional<XFAHAlign> alignmentOf(XFANodeImpl& node)
{
    const XFAAttribute stated = node.peekAttribute(XFATag::hAlign);
    return stated ? std::optional(node.getEnum<XFAHAlign>(XFATag::hAlign)) : std::nullopt;
}

// How far from the beginning of its line the part before stands.
xqMeasurement indentOfUpperPiece(const XFALayoutNodeImpl& node, FlowContainer::Mode mode)
{
    const XFALayoutNodeImpl* const upper = node.getPreviousPiece();
    if (!upper || !upper->getParent())
        return {};
    // Measured from the right edge: in content 200 wide, a piece at x 120 that is 50 wide has an
    // indent of 30. From left to right it would be 120.
    return mode == FlowContainer::Mode::rightToLeft
        ? upper->getParent()->getContentExtent().getWidth() - upper->getX() - upper->getWidth()
        : upper->getX();
}

}

void XFAFlowLayout::prepare()
{
    container_.clear();
    XFABaseLayout::prepare();
}

// Works from the layout nodes and not from container_, which knows just the last piece.
void XFAFlowLayout::finish()
{
    childOverflowOwner_ = nullptr;
    forgetPrevious();
    for (const XFALayoutNode& piece : pieces_)
        rearrange(*piece);
}

void XFAFlowLayout::layoutLeaf(XFALayoutPageState& state)
{
    XFANodeImpl& node = *getNode();
    if (!takesPartInLayout(node)) {
        skip(node);
        return;
    }
    // A leaf that already has a node keeps it, with the size it has; beginPiece may still replace
    // that size by a stated width or height.
    XFALayoutNode laidOut = getLayout().findExistingLayoutNode(node);
    if (!laidOut) {
        laidOut = getLayout().createLayoutNode(node);
        laidOut->placeByAnchor();
    }
    fixedWidth_ = laidOut->getWidth();
    fixedHeight_ = laidOut->getHeight();
    state.appendToTop(*laidOut);
    state.hasPlaced = true;
    beginPiece(laidOut, state);
}

void XFAFlowLayout::layoutContainer(XFALayoutPageState& state)
{
    layoutBetweenBookends(state, [&] {
        for (const XFANode& child : getChildrenToLayOut(*getNode()))
            if (IsNodeInModel(child))
                layoutChild(state, *child);
    });
}

// The node is appended before it is pushed, since appending goes to the node on top of the state.
// The restriction lasts until the end of the function, so the trailer is placed under it too.
void XFAFlowLayout::layoutBetweenBookends(
    XFALayoutPageState& state, const std::function<void()>& placeContent)
{
    const XFALayoutNode node = getLayout().createLayoutNode(*getNode());
    node->placeByAnchor();
    state.appendToTop(*node);
    state.pushNode(node);
    beginPiece(node, state);
    setActive(true, false);
    isKeptIntact_ = readKeepIntact();
    const Restricting whole(*this, isKeptIntact_ ? staysWhole : 0);

    if (hasBookend(XFALeaderKind::leader))
        insertLeader(state, XFALeaderKind::leader, XFALeaderOwner::bookend, false);
    keepLeaderWithNext();
    placeContent();
    if (hasBookend(XFALeaderKind::trailer))
        insertLeader(state, XFALeaderKind::trailer, XFALeaderOwner::bookend, false);

    state.popNode();
    isKeptIntact_ = false;
    setActive(false, true);
}

void XFAFlowLayout::layoutChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    applyBreaksBefore(state, child, true);
    // Handling the breaks may have taken the child out of the model, so this is asked again before
    // the child is used, and once more after it was placed.
    if (!IsNodeInModel(&child))
        return;
    joinKeepChain(state, child);
    layoutChildItem(state, child, false);
    if (IsNodeInModel(&child))
        applyBreaksAfter(state, child, true);
}

void XFAFlowLayout::layoutChildItem(XFALayoutPageState& state, XFANodeImpl& child, bool isForced)
{
    if (takesPartInLayout(child)) {
        placeChild(state, child, isForced);
    } else if (isSubformSet(child)) {
        // A set has no place of its own; its members are laid out into this flow, and nothing
        // before the set stays chained across it.
        keepChain_.clear();
        XFAAnonymousLayout(getLayout(), this).layoutSet(state, child);
    } else {
        skip(child);
    }
    hasForcedOverflow_ = false;
}

// Flows and tables that may divide are laid out straight into the pages by a nested layout.
// Anything else is built apart, as one whole, and then appended. Null when the layout produced no
// piece.
XFALayoutNode XFAFlowLayout::layoutChildNode(XFALayoutPageState& state, XFANodeImpl& child)
{
    const XFALayoutStrategy strategy = GetEffectiveXFALayoutStrategy(child, getLayout());
    const bool isTable = strategy == XFALayoutStrategy::table;
    const bool isFlowed = strategy == XFALayoutStrategy::tb || strategy == XFALayoutStrategy::lrTb
        || strategy == XFALayoutStrategy::rlTb;
    if ((isTable && !isRestricted(noNestedTable)) || (isFlowed && !isRestricted(noNestedFlow))) {
        nestedChild_ = &child;
        const auto layOut = [&](unsigned restrictions) {
            auto nested = CreateXFALayout(strategy, getLayout(), this);
            nested->restrict(restrictions);
            nested->layoutNode(state, child);
            // Kept after the return, because the nested flow still has to answer for its pieces
            // while the child is being placed. The cast relies on the table and flow strategies,
            // the ones that get here, being made of XFAFlowLayout.
            nestedLayout_.reset(static_cast<XFAFlowLayout*>(nested.release()));
            return nestedLayout_->getLastPiece();
        };
        const XFALayoutNode node = layOut(0);
        if (!node || !holdsTooMuch(state, *node))
            return node;
        // The first attempt is undone before the second: its node leaves the tree and the
        // containers it noted as ended are forgotten. Otherwise the child would stand there twice.
        node->remove();
        state.endedContainers.clear();
        return layOut(partsAnyway);
    }

    if (!isInsertingLeader() && !isInsertingTrailer())
        beginChildOverflowScope(child);
    // What is positioned stays whole: a page break in it would leave all before that behind. So
    // does what is repeated around breaks, however its contents are arranged.
    XFASlaveLayout apart(getLayout());
    const auto layout = (isTable || isFlowed) && !HasXFAPlaces(child)
        ? CreateXFALayout(strategy, apart, this)
        : std::make_unique<XFAPositionLayout>(apart, this);
    // With "positioned", checkOverflow reports nothing in that layout, so its content is not
    // divided however high it gets.
    layout->restrict(positioned | noBreaks);
    layout->layoutNode(state, child);
    const XFALayoutNode node = layout->getLastPiece();
    if (node)
        state.appendToTop(*node);
    return node;
}

// Starts the bookkeeping of a new last piece, so whatever still needs the old piece's container or
// size must be done before. Without a page, the area width and the fixed sizes stay as they were.
void XFAFlowLayout::beginPiece(const XFALayoutNode& node, XFALayoutPageState& state)
{
    heightLimit_ = {};
    if (state.getPage()) {
        const XFALayoutNode area
            = state.getContentArea() ? state.getContentArea() : state.getPage();
        heightLimit_ = area->getHeight();
        // The width of the previous area is kept, since what moves over may have been arranged for
        // it.
        areaWidthBefore_ = std::exchange(areaWidth_, area->getWidth());
        XFANodeImpl& container = *getNode();
        if (container.isPropertySpecified(XFATag::w))
            fixedWidth_ = GetXFABoxLength(container.getMeasurement(XFATag::w));
        if (container.isPropertySpecified(XFATag::h))
            fixedHeight_ = GetXFABoxLength(container.getMeasurement(XFATag::h));
    }
    container_.clear();
    configure(container_, *node);
    // Linking pieces in order is what lets a later piece find the indent of the one above it.
    if (!pieces_.empty())
        pieces_.back()->linkNextPiece(*node);
    pieces_.push_back(node);
}

// Derives direction, wrapping and size range from the form node. A fixed size becomes a range
// whose two ends are equal; a growable one starts at its least size and is open or bounded by the
// room.
void XFAFlowLayout::configure(FlowContainer& container, XFALayoutNodeImpl& node)
{
    auto* formNode = castObject<XFAContainerImpl>(node.getFormNode().get());
    if (!formNode)
        return;
    const bool isOlder = getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout);
    const XFALayoutStrategy strategy
        = GetXFALayoutStrategy(*formNode).value_or(XFALayoutStrategy::tb);
    using Mode = FlowContainer::Mode;
    container.wraps = true;
    container.mode = Mode::topToBottom;
    if (strategy == XFALayoutStrategy::lrTb || strategy == XFALayoutStrategy::row)
        container.mode = Mode::leftToRight;
    else if (strategy == XFALayoutStrategy::rlTb || strategy == XFALayoutStrategy::rlRow) {
        container.mode = Mode::rightToLeft;
        container.defaultHAlign = XFAHAlign::right; // where its lines begin
    }
    if (strategy == XFALayoutStrategy::row || strategy == XFALayoutStrategy::rlRow)
        container.wraps = false;
    container.alignsRuns = !isOlder;

    const xqMeasureRect content = node.getContentExtent();
    // Groups of choices in older forms have no size yet, whatever they state.
    if (formNode->isHeightGrowable() || content.getHeight().getValue() <= 0)
        container.setHeightRange({}, unlimited);
    else
        container.setHeightRange(content.getHeight(), content.getHeight());
    if (!formNode->isWidthGrowable() && content.getWidth().getValue() > 0)
        return container.setWidthRange(content.getWidth(), content.getWidth());
    const bool hasLines = container.wraps && container.mode != Mode::topToBottom;
    auto* const group = castObject<XFABoxModelExclGroupImpl>(node.getBoxModel().get());
    xqMeasurement least = group ? group->measureStackedCaption() : xqMeasurement();
    const xqMeasurement room = hasLines || least > xqMeasurement() ? roomBeside(node) : unlimited;
    // A caption can't ask for more than there is: with a caption of 80 and room for 60, the least
    // width is 60. The test keeps an unlimited room, which is negative, from winning the minimum.
    if (room.getValue() >= 0)
        least = std::min(least, room);
    container.setWidthRange(least, hasLines ? room : unlimited);
}

// Lines of a container without a width end with the narrowest of what they stand in: what went on
// to the right of the page would be lost.
xqMeasurement XFAFlowLayout::roomBeside(XFALayoutNodeImpl& node) const
{
    xqMeasurement taken; // by margins, by what stands on the left, and by the caption of a group
    // The node's margin is subtracted here because the loop below adds it again for the same
    // container.
    if (node.getFormNode()->getTag() == XFATag::exclGroup)
        taken = node.getWidth() - node.getContentExtent().getWidth()
            - ReadXFABoxSettings(*node.getFormNode())->margin.getWidth();
    std::optional<xqMeasurement> room;
    const auto narrow = [&](const xqMeasurement& width) {
        if (width.getValue() > 0 && (!room || width - taken < *room))
            room = width - taken;
    };
    for (XFANodeImpl* container = node.getFormNode().get(); container;
         container = container->getParent()) {
        if (container->getTag() != XFATag::subform && container->getTag() != XFATag::exclGroup)
            continue;
        // Margins add up on the way out, and each stated width is compared after subtracting them.
        // A width of 200 with margins of 10 leaves 190; a parent of 180 with margins of 20 then
        // leaves 180 - 30 = 150, which wins.
        taken += ReadXFABoxSettings(*container)->margin.getWidth();
        for (const XFATag size : {XFATag::w, XFATag::maxW})
            if (container->isPropertySpecified(size))
                narrow(GetXFABoxLength(container->getMeasurement(size)));
        XFANodeImpl* const parent = container->getParent();
        // An offset counts after the container's own widths were compared, as it takes room from
        // what is around the container and not from the container itself.
        if (parent && IsXFARow(*parent))
            narrow(GetXFACellWidth(getLayout(), *container));
        else if (parent && GetXFALayoutStrategy(*parent) == XFALayoutStrategy::position
            && container->isPropertySpecified(XFATag::x))
            taken += GetXFABoxLength(container->getMeasurement(XFATag::x));
    }
    // The width noted by beginPiece serves while the node is not yet below a content area in the
    // layout tree.
    xqMeasurement area = areaWidth_;
    for (const XFALayoutNodeImpl* around = &node; around; around = around->getParent())
        if (around->getFormNode() && around->getFormNode()->getTag() == XFATag::contentArea)
            area = around->getWidth();
    narrow(area);
    // Margins wider than the room give 0, because a negative result would be read as unlimited.
    return room ? std::max(*room, xqMeasurement()) : unlimited;
}

void XFAFlowLayout::fill(
    FlowContainer& container, XFALayoutNodeImpl& node, bool isAligned, bool resizes)
{
    container.clear();
    for (XFALayoutNodeImpl* child : node.children()) {
        XFANodeImpl& formNode = *child->getFormNode();
        // Hidden children stay in the tree but take no room, as in addObject and checkOverflow.
        if (!isHidden(formNode))
            addTo(container, XFALayoutObj(child), isAligned);
    }
    container.layout();
    if (resizes && node.getBoxModel())
        resizePiece(node, container);
}

void XFAFlowLayout::resizePiece(XFALayoutNodeImpl& node, const FlowContainer& container)
{
    node.getBoxModel()->setContentSize(container.getWidth(), container.getHeight());
}

void XFAFlowLayout::rearrange(XFALayoutNodeImpl& piece)
{
    // Fields and draws have no flowed children to arrange, so their boxes must not be resized from
    // an empty container.
    if (!piece.getFormNode()->isContainer() || piece.getFormNode()->isKindOf(classField)
        || piece.getFormNode()->isKindOf(classDraw))
        return;
    FlowContainer container;
    configure(container, piece);
    fill(container, piece, true, true);
}

void XFAFlowLayout::placeObject(XFALayoutPageState& state, const XFALayoutObj& object)
{
    // A node that was laid out in place already has its parent; appending it again would move it.
    if (object.node && !object.node->getParent())
        state.appendToTop(*object.node);
    addObject(object);
    state.hasPlaced = true;
}

void XFAFlowLayout::addObject(const XFALayoutObj& object)
{
    if (object.node && isHidden(*object.node->getFormNode()))
        return;
    addTo(container_, object);
    // The box follows at once, because getPieceHeight reads the piece's height for the next
    // overflow check.
    if (!pieces_.empty() && pieces_.back()->getBoxModel())
        resizePiece(*pieces_.back(), container_);
}

// What goes on from another content area stays below its own place, whatever has ended beside it.
void XFAFlowLayout::addTo(FlowContainer& container, const XFALayoutObj& object, bool isAligned)
{
    // An object without a node is bare space, such as the room tried for a trailer.
    if (!object.node)
        return container.add(object, std::nullopt);
    const bool isInColumn
        = container.getCount() == 0 && container.mode != FlowContainer::Mode::topToBottom;
    container.add(object, isAligned ? alignmentOf(*object.node->getFormNode()) : std::nullopt,
        isInColumn ? indentOfUpperPiece(*object.node, container.mode) : xqMeasurement());
}

void XFAFlowLayout::addChildPiece(const XFALayoutObj& object)
{
    addObject(object);
}

xqMeasurement XFAFlowLayout::getPieceHeight() const
{
    // A stated height wins over what the contents have reached. Without one there must be a piece
    // to measure.
    return fixedHeight_.getValue() != 0 ? fixedHeight_ : pieces_.back()->getHeight();
}

// Puts the object in, measures, and takes it out again, so the container and the piece end as they
// began. With a limit of 700 and a tried height of 740, the result is 40, provided the tolerance
// is smaller; empty means that it fits or is not to be checked.
std::optional<xqMeasurement> XFAFlowLayout::checkOverflow(const XFALayoutObj& object)
{
    isBesideOthers_ = false;
    if (isRestricted(positioned) || pieces_.empty() || object.height <= xqMeasurement()
        || (object.node && isHidden(*object.node->getFormNode())))
        return std::nullopt;
    const XFALayoutNode piece = pieces_.back();
    const auto tryOn = [&](const XFALayoutObj& tried) {
        addTo(container_, tried);
        resizePiece(*piece, container_);
    };
    const auto takeOff = [&] {
        container_.removeLast();
        resizePiece(*piece, container_);
    };
    tryOn(object);
    // Asked before the trailer's room is tried, which would then be the last object.
    isBesideOthers_ = container_.isLastBesideOthers() && !isPlacedAsBefore();
    const bool hasTrailer = reservedTrailer_ && !isInsertingTrailer();
    // Below other objects, it doesn't make their container wider, which would change its own line.
    if (hasTrailer)
        tryOn({nullptr,
            container_.mode == FlowContainer::Mode::topToBottom ? xqMeasurement()
                                                                : reservedTrailer_->width,
            reservedTrailer_->height});

    std::optional<xqMeasurement> overflow;
    const xqMeasurement height = getPieceHeight();
    if (!isRestricted(staysWhole)) {
        if (height > heightLimit_ + xfaFitTolerance)
            overflow = height - heightLimit_;
        // The parent tries this piece at its tentative size. Its answer replaces the one found
        // here, since the limits further out also count what stands around this container.
        if (getParent())
            if (const auto outer = getParent()->checkOverflow(
                    {piece, fixedWidth_.getValue() != 0 ? fixedWidth_ : piece->getWidth(), height}))
                overflow = outer;
    }
    // Taken off in reverse order: the trailer's room first, then the object.
    if (hasTrailer)
        takeOff();
    takeOff();
    return overflow;
}

void XFAFlowLayout::startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin)
{
    if (pieces_.empty()) {
        XFABaseLayout::startNewPiece(state, origin);
        return;
    }
    const XFALayoutNode last = pieces_.back();
    if (getParent()) {
        // A piece that got no children is dropped and not left behind as an empty box. One with
        // children is reported to the parent, which must count its final height before its own
        // piece ends.
        if (!last->getFirstChild()) {
            last->unlinkPiece();
            if (last->getParent())
                last->remove();
            pieces_.pop_back();
        } else {
            getParent()->addChildPiece({last,
                fixedWidth_.getValue() != 0 ? fixedWidth_ : last->getWidth(), getPieceHeight()});
        }
    }
    // Gives the old piece its final lines while container_ still holds them; the next piece reads
    // the positions for its indent.
    if (container_.mode != FlowContainer::Mode::topToBottom)
        container_.layout(); // for what goes on
    const XFALayoutNode node = getLayout().createLayoutNode(*getNode());
    node->placeByAnchor();
    beginPiece(node, state);
    // Runs before the node is appended and pushed, so the node goes into whatever is on top of the
    // state by then.
    XFABaseLayout::startNewPiece(state, origin);
    state.appendToTop(*node);
    state.pushNode(node);
    // At a break of its own, this flow leaves the leader and the keep chain alone here.
    if (&origin == this)
        return;
    // Decided before the leader is inserted, and used after it.
    const bool parts = partsFromKeepChain();
    // Clearing the child while reading it keeps a later piece from getting a leader on its
    // account.
    if (const XFANode child = std::exchange(startingChild_, nullptr);
        child && wantsOverflowLeader(child.get())) {
        insertLeader(state, XFALeaderKind::leader, XFALeaderOwner::overflow, false);
        dropTrailerReservation(); // only the innermost container has one
    }
    if (parts)
        return;
    // What is chained to the child that goes on is taken out of the old piece and placed in the
    // new one, below the leader.
    takeKeepChainOut();
    putKeepChainIn();
}

void XFAFlowLayout::setActive(bool begins, bool flag)
{
    // Only the innermost container that is at work keeps room for its trailer.
    if (begins)
        renewTrailerReservation();
    else
        dropTrailerReservation();
    // The flag gets through when the work ends; at the beginning the base is told false, whatever
    // was passed.
    XFABaseLayout::setActive(!begins && flag, false);
}

// The box is laid out first, because arranging reads its content extent. The children get new
// places but keep their sizes, so nested containers must have been handled before.
void XFAFlowReLayout::relayout(XFALayoutNodeImpl& node)
{
    bind(node.getFormNode().get());
    pieces_ = {&node};
    if (node.getBoxModel())
        node.getBoxModel()->relayout();
    rearrange(node);
}
