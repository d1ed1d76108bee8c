/*
 * Places the subforms that a flow adds around its content and carries the flow over a break.
 * findLeader picks the subform from the break element, from the child that has an overflow of its
 * own or from the base class, and insertLeader lays it out under flags that limit nesting.
 * Meanwhile the size of the next overflow trailer is kept in a reservation, which changes with the
 * child and with each trailer placed. breakToNextArea ties this together: trailer in the old area,
 * then a new piece, then the leader on top of it.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/flow/flow_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/container.h"

// Subforms that come with the flow: before its first child and behind its last, around a break, and
// at the foot and the head of each content area that the content leaves and enters.

bool XFAFlowLayout::hasBookend(XFALeaderKind kind)
{
    const bool isLeader = kind == XFALeaderKind::leader;
    // A bookend element settles the answer alone: if it lacks the wanted property the result is
    // false, even where an older break element has one.
    if (XFANodeImpl* bookend = getNode()->peekElement(XFATag::bookend))
        return bookend->isPropertySpecified(isLeader ? XFATag::leader : XFATag::trailer);
    XFANodeImpl* older = getNode()->peekElement(XFATag::break_);
    return older
        && older->isPropertySpecified(isLeader ? XFATag::bookendLeader : XFATag::bookendTrailer);
}

void XFAFlowLayout::insertLeader(
    XFALayoutPageState& state, XFALeaderKind kind, XFALeaderOwner owner, bool isForced)
{
    const bool isLeader = kind == XFALeaderKind::leader;
    // Nothing is inserted while a trailer is being placed, and no leader inside a leader. A
    // trailer is still let through while a leader is being placed.
    if (isInsertingTrailer_ || (isLeader && isInsertingLeader_))
        return;
    bool& isInserting = isLeader ? isInsertingLeader_ : isInsertingTrailer_;
    isInserting = true;
    // Clears the flag on every way out, an exception included. A flag left set would block later
    // insertions.
    struct AtEnd {
        bool& flag;
        ~AtEnd() { flag = false; }
    } const atEnd{isInserting};
    const bool wasBesideOthers = isBesideOthers_;
    if (const XFANode node = findLeader(kind, owner, false))
        placeLeader(state, kind, *node, isForced);
    isBesideOthers_ = wasBesideOthers; // the child that moves on meanwhile
    // The trailer was taken without peeking, so the next one may be another with another size.
    if (!isLeader && owner == XFALeaderOwner::overflow)
        renewTrailerReservation();
}

void XFAFlowLayout::placeLeader(
    XFALayoutPageState& state, XFALeaderKind, XFANodeImpl& node, bool isForced)
{
    // Holds until the method returns. insertBreakLeader tests noBreaks, so a break met in this
    // flow meanwhile adds no leader or trailer.
    const Restricting plain(*this, noBreaks | noNestedFlow | noNestedTable | keepsSuspended);
    layoutChildItem(state, node, isForced);
}

XFANode XFAFlowLayout::findLeader(XFALeaderKind kind, XFALeaderOwner owner, bool peeks)
{
    const bool isLeader = kind == XFALeaderKind::leader;
    // breakNode_ is set only while insertBreakLeader runs. Without it the reference is empty and
    // the result null.
    if (owner == XFALeaderOwner::pageBreak) {
        const xqString reference = breakNode_
            ? breakNode_->getText(isLeader ? XFATag::leader : XFATag::trailer)
            : xqString();
        return reference.isEmpty() ? nullptr
                                   : getLayout().resolveLeader(reference, *getNode(), peeks);
    }
    auto& ofChild = isLeader ? childLeaders_ : childTrailers_;
    // The child's list goes before the flow's own, and its references are resolved from the child.
    // If the list yields an empty reference the result is null, with no fallback to the flow's
    // own.
    if (owner == XFALeaderOwner::overflow && ofChild && childOverflowOwner_) {
        const xqString reference = ofChild->next(peeks);
        return reference.isEmpty()
            ? nullptr
            : getLayout().resolveLeader(reference, *childOverflowOwner_, peeks);
    }
    return XFABaseLayout::findLeader(kind, owner, peeks);
}

void XFAFlowLayout::insertBreakLeader(
    XFALayoutPageState& state, XFANodeImpl& breakElement, XFALeaderKind kind)
{
    if (isRestricted(noBreaks)
        || !breakElement.isPropertySpecified(
            kind == XFALeaderKind::leader ? XFATag::leader : XFATag::trailer))
        return;
    breakNode_ = &breakElement;
    insertLeader(state, kind, XFALeaderOwner::pageBreak, false);
    breakNode_ = nullptr;
}

void XFAFlowLayout::beginChildOverflowScope(XFANodeImpl& child)
{
    // Other tags return before the reset and leave the state as it is, so the scope of an earlier
    // child must have been ended by then.
    if (child.getTag() != XFATag::subform && child.getTag() != XFATag::subformSet)
        return;
    XFALayoutReferences& references = getLayout().getReferences();
    childLeaders_.reset();
    childTrailers_.reset();
    if (auto entries = references.getEntries(child, XFATag::leader))
        childLeaders_.emplace(std::move(entries));
    if (auto entries = references.getEntries(child, XFATag::trailer))
        childTrailers_.emplace(std::move(entries));
    if (!childLeaders_ && !childTrailers_)
        return;
    // One list is enough to set the owner. For the kind that the child doesn't name, findLeader
    // goes on to the base class.
    childOverflowOwner_ = &child;
    if (childTrailers_)
        renewTrailerReservation();
}

void XFAFlowLayout::endChildOverflowScope()
{
    childLeaders_.reset();
    childTrailers_.reset();
    // The lists are gone by now, so the renewal finds the flow's own trailer again.
    if (std::exchange(childOverflowOwner_, nullptr))
        renewTrailerReservation();
}

// Behind the last row of a group the page may end only in what stands around the group.
XFANode XFAFlowLayout::findTrailerBelow()
{
    return isPlacingLast_ ? XFABaseLayout::findTrailerBelow()
                          : findLeader(XFALeaderKind::trailer, XFALeaderOwner::overflow, true);
}

void XFAFlowLayout::renewTrailerReservation()
{
    const XFANode trailer = findTrailerBelow();
    if (!trailer) {
        dropTrailerReservation();
        return;
    }
    // Node and size are set and dropped together, so for an unchanged node the size still holds.
    if (trailer == reservedTrailerNode_)
        return;
    reservedTrailerNode_ = trailer;
    // Measured once for each of the template's.
    XFANodeImpl* design = GetXFATemplateNode(*trailer);
    // Form nodes made from one template node share an entry, so a trailer repeated on fifty pages
    // is measured once. A node without a template node is its own key.
    const auto [known, isNew]
        = getLayout().getReferences().sizes.try_emplace(design ? design : trailer.get());
    if (isNew)
        known->second = measureNode(*trailer);
    reservedTrailer_ = known->second;
}

void XFAFlowLayout::dropTrailerReservation()
{
    reservedTrailer_.reset();
    reservedTrailerNode_ = nullptr;
}

void XFAFlowLayout::breakToNextArea(XFALayoutPageState& state, XFANodeImpl* node)
{
    const bool isWanted = node && !isInsertingLeader() && !isInsertingTrailer();
    // With one piece and an empty container nothing has been placed here yet, so the break divides
    // something further out. If an outer flow holds 200pt and the first 100pt of an inner one
    // don't fit, trailer and leader are the outer flow's.
    const bool begins
        = node && !isInsertingTrailer() && pieces_.size() == 1 && container_.getCount() == 0;
    // Trailer and leader are those of what is divided. A container that only begins in the next
    // content area isn't.
    XFAFlowLayout* const divided = !begins ? this
        : getParent()                      ? getParent()->findDivided()
                                           : nullptr;
    XFAFlowLayout* const below
        = isWanted && divided ? &divided->findFlowThatRepeats(XFALeaderKind::trailer) : divided;
    // The trailer has to be placed before breakToOverflowTarget leaves the old area. If another
    // flow repeats it, that flow puts it behind its own piece, and the reservation here is looked
    // up afresh.
    if (below && below != this) {
        below->insertTrailerBehind(state);
        renewTrailerReservation();
    } else if (getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v29Layout)
        || (isWanted && divided)) {
        insertLeader(state, XFALeaderKind::trailer, XFALeaderOwner::overflow, true);
    }
    XFAFlowLayout* const above
        = isWanted && divided ? &divided->findFlowThatRepeats(XFALeaderKind::leader) : divided;
    // Recorded before startNewPiece, while pieces_.back() is still the old piece, whose parents
    // lead up to the child of the other flow.
    if (above && above != this && (divided != this || wantsOverflowLeader(node)))
        above->startingChild_ = above->findChildAround(*pieces_.back());
    // above isn't null here, since divided is this flow. findOwnLeaderRow gives a row only if
    // above has a parent, which the next line relies on.
    if (const XFANode leader = isWanted && divided == this ? above->findOwnLeaderRow() : nullptr)
        above->getParent()->repeatHeadings(*above->getNode(), *leader);
    breakToOverflowTarget(state, getOverflowTarget());
    state.hasPlaced = true;
    startNewPiece(state, *this);
    // Comes after startNewPiece, so that the leader lands in the new piece and not in the old one.
    if (above == this && wantsOverflowLeader(node))
        insertLeader(state, XFALeaderKind::leader, XFALeaderOwner::overflow, false);
}

// Around a break in this flow. Rows stand in the table that repeats them, and so in its columns.
XFAFlowLayout& XFAFlowLayout::findFlowThatRepeats(XFALeaderKind kind)
{
    const XFANode node = findLeader(kind, XFALeaderOwner::overflow, true);
    XFAFlowLayout* const table
        = node && (IsXFARow(*node) || isSubformSet(*node)) ? findTableOf(kind, *node) : nullptr;
    return table ? *table : *this;
}

XFANode XFAFlowLayout::findOwnLeaderRow()
{
    const XFANode leader = leaders_ && getParent()
        ? findLeader(XFALeaderKind::leader, XFALeaderOwner::overflow, true)
        : nullptr;
    return leader && IsXFARow(*leader) ? leader : nullptr; // a set of rows has its own headings
}

// Behind the pieces of containers further in, which go on or move on.
void XFAFlowLayout::insertTrailerBehind(XFALayoutPageState& state)
{
    std::vector<XFALayoutNode> open;
    // Takes the inner pieces off the stack until this flow's last piece is on top and receives the
    // trailer. They are collected innermost first, so pushing them from the back restores the old
    // order.
    for (; state.getTopNode() && state.getTopNode() != pieces_.back(); state.popNode())
        open.push_back(state.getTopNode());
    insertLeader(state, XFALeaderKind::trailer, XFALeaderOwner::overflow, true);
    dropTrailerReservation(); // only the innermost container has one
    for (; !open.empty(); open.pop_back())
        state.pushNode(open.back());
}

XFANode XFAFlowLayout::findChildAround(XFALayoutNodeImpl& piece) const
{
    XFALayoutNodeImpl* child = &piece;
    // Climbs to the piece directly under this flow's last one. If there is none on the way, it
    // ends at the root.
    while (child->getParent() && child->getParent() != pieces_.back().get())
        child = child->getParent();
    return child->getFormNode();
}

// Not before itself, nor before what is kept with it.
bool XFAFlowLayout::wantsOverflowLeader(XFANodeImpl* node)
{
    if (!node || isInsertingLeader() || isInsertingTrailer())
        return false;
    return !isOverflowLeader(*node)
        && !(isChained(*node) && isOverflowLeader(*keepChain_.nodes().front()->getFormNode()));
}

bool XFAFlowLayout::isOverflowLeader(XFANodeImpl& content)
{
    const XFANode leader = findLeader(XFALeaderKind::leader, XFALeaderOwner::overflow, true);
    XFANodeImpl* design = leader ? GetXFATemplateNode(*leader) : nullptr;
    // Compares template nodes, since form nodes of one design can differ. If the leader is a
    // subformSet, a direct child of that set counts, too.
    XFANodeImpl* own = GetXFATemplateNode(content);
    return own && design
        && (own == design
            || (design->getTag() == XFATag::subformSet && own->getParent() == design));
}

// Works out the size without placing anything: from the given measurements, and where one is
// missing from the children, by recursion.
XFALayoutReferences::Size XFAFlowLayout::measureNode(XFANodeImpl& node)
{
    XFALayoutReferences::Size size;
    const auto read = [&](XFATag tag) { return GetXFABoxLength(node.getMeasurement(tag)); };
    if (node.isKindOf(classDraw) || node.isKindOf(classField)) {
        size = {read(XFATag::w), read(XFATag::h)};
        auto& container = static_cast<XFAContainerImpl&>(node);
        // For a growable direction w or h doesn't settle the size, so a box is built and only that
        // direction is taken from it.
        if (container.isWidthGrowable() || container.isHeightGrowable()) {
            const XFABoxModel box = CreateXFABoxModel(node, getLayout().getLayoutEnv(), false);
            if (container.isWidthGrowable())
                size.width = box->getWidth();
            if (container.isHeightGrowable())
                size.height = box->getHeight();
        }
        return size;
    }
    if (node.getTag() != XFATag::area && node.getTag() != XFATag::subform
        && node.getTag() != XFATag::exclGroup)
        return size;
    const bool hasWidth = node.isPropertySpecified(XFATag::w);
    const bool hasHeight = node.isPropertySpecified(XFATag::h);
    if (hasWidth)
        size.width = read(XFATag::w);
    if (hasHeight)
        size.height = read(XFATag::h);
    if (hasWidth && hasHeight)
        return size;
    using enum XFALayoutStrategy;
    const XFALayoutStrategy strategy
        = HasXFAPlaces(node) ? position : GetEffectiveXFALayoutStrategy(node, getLayout());
    const bool isLines = strategy == lrTb || strategy == rlTb;
    XFALayoutReferences::Size line; // the last one, and what is above it
    xqMeasurement above;
    for (XFANodeImpl* child : node.children()) {
        if (!child->isContainer())
            continue;
        const XFALayoutReferences::Size own = measureNode(*child);
        if (isLines || strategy == tb || strategy == table) {
            const bool staysInLine
                = isLines && (!hasWidth || line.width + own.width <= size.width + xfaFitTolerance);
            // With a given width of 100pt, children of 60 x 10 and 50 x 20 take two lines: 60 + 50
            // is more than 100, so above becomes 10 and the height 10 + 20 = 30. Without a given
            // width no line wraps. In tb and table each child ends the line, so the heights add
            // up.
            if (!staysInLine) {
                above += line.height;
                line = {};
            }
            line = {line.width + own.width, std::max(line.height, own.height)};
            if (!hasWidth)
                size.width = std::max(size.width, line.width);
            if (!hasHeight)
                size.height = above + line.height;
            continue;
        }
        const auto placeOf = [&](XFATag tag) {
            return child->isPropertySpecified(tag) ? GetXFABoxLength(child->getMeasurement(tag))
                                                   : xqMeasurement();
        };
        // Placed children don't add up, the furthest edge counts: a child 10pt high at 0 and one
        // 20pt high at y 15 give max(10, 35) = 35pt. A missing x or y counts as 0.
        if (!hasWidth)
            size.width = std::max(size.width, placeOf(XFATag::x) + own.width);
        if (!hasHeight)
            size.height = std::max(size.height, placeOf(XFATag::y) + own.height);
    }
    return size;
}
