/*
 * Runs the layout of one form node and answers the questions that nested layouts ask each other.
 * layoutNode binds the node, reads its overflow leaders and trailers, lays it out as a leaf or as
 * a container, and finishes it. What a layout can't settle itself, such as an overflow target or a
 * leader, climbs the chain of parents until one answers or the chain ends. Whether a node is
 * hidden or can be split is for the pass to say.
 */
#include "forms/xfa/layout/flow/base_layout.h"

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/queries/display_state.h"

void XFABaseLayout::layoutNode(XFALayoutPageState& state, XFANodeImpl& node)
{
    node_ = &node;
    // A node that is neither leaf nor container still goes through prepare and finish, with
    // nothing laid out between them.
    prepare();
    try {
        if (node.isKindOf(classDraw) || node.isKindOf(classField))
            layoutLeaf(state);
        else if (node.isContainer())
            layoutContainer(state);
    } catch (const xqExFull&) {
        // Other exceptions leave without finish.
        finish(); // what there was room for stays, if it is only that pages have run out
        throw;
    }
    finish();
}

void XFABaseLayout::prepare()
{
    // Cleared first, so that a layout bound to another node does not keep the lists of the one
    // before.
    leaders_.reset();
    trailers_.reset();
    if (node_->getTag() != XFATag::subform && node_->getTag() != XFATag::subformSet)
        return;
    XFALayoutReferences& references = layout_.getReferences();
    // A list that stays unset is what makes findLeader pass an overflow question on to the parent.
    if (auto entries = references.getEntries(*node_, XFATag::leader))
        leaders_.emplace(std::move(entries));
    if (auto entries = references.getEntries(*node_, XFATag::trailer))
        trailers_.emplace(std::move(entries));
}

bool XFABaseLayout::isRestricted(Restriction what) const
{
    // Restrictions are not copied down to inner layouts. Looking upwards each time lets a
    // Restricting on an outer layout take effect, and end, for all those inside it at once.
    for (const XFABaseLayout* layout = this; layout; layout = layout->parent_)
        if (layout->restrictions_ & what)
            return true;
    return false;
}

void XFABaseLayout::startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin)
{
    if (parent_)
        parent_->startNewPiece(state, origin);
}

void XFABaseLayout::setActive(bool begins, bool flag)
{
    if (parent_)
        parent_->setActive(begins, flag);
}

std::optional<xqMeasurement> XFABaseLayout::checkOverflow(const XFALayoutObj& object)
{
    if (isRestricted(positioned) || !parent_)
        return std::nullopt;
    return parent_->checkOverflow(object);
}

// "bookend" and "break" of a container, each with its own words for the two.
XFANode XFABaseLayout::findLeader(XFALeaderKind kind, XFALeaderOwner owner, bool peeks)
{
    const bool isLeader = kind == XFALeaderKind::leader;
    const bool isSubform
        = node_->getTag() == XFATag::subform || node_->getTag() == XFATag::subformSet;
    // For an overflow, a subform without a list is passed over in favour of its parent. Bookend
    // and break questions stop at the nearest subform or set, so an inner container never gets the
    // bookends of an outer one.
    auto& list = isLeader ? leaders_ : trailers_;
    if (!isSubform || (owner == XFALeaderOwner::overflow && !list))
        return parent_ ? parent_->findLeader(kind, owner, peeks) : nullptr;

    xqString reference;
    if (owner == XFALeaderOwner::overflow) {
        // The list is set here, as an overflow without one has already gone to the parent.
        reference = list->next(peeks);
    } else if (owner == XFALeaderOwner::bookend) {
        // A "bookend" element hides the older "break" altogether: if its text for this side is
        // empty, the result is null even where "break" names a leader.
        if (XFANodeImpl* bookend = node_->peekElement(XFATag::bookend))
            reference = bookend->getText(isLeader ? XFATag::leader : XFATag::trailer);
        else if (XFANodeImpl* older = node_->peekElement(XFATag::break_))
            reference = older->getText(isLeader ? XFATag::bookendLeader : XFATag::bookendTrailer);
    }
    // A pageBreak owner leaves the reference empty, and so gets null from this version.
    return reference.isEmpty() ? nullptr : layout_.resolveLeader(reference, *node_, peeks);
}

xqString XFABaseLayout::getOverflowTarget()
{
    // Only a specified target ends the search, and it does so even when it is empty, which then
    // means the next content area. An "overflow" without a target sends the question to the
    // parent, and a "break" beside it is not looked at.
    if (XFANodeImpl* overflow = node_->peekElement(XFATag::overflow)) {
        if (overflow->isPropertySpecified(XFATag::target))
            return overflow->getText(XFATag::target);
    } else if (XFANodeImpl* older = node_->peekElement(XFATag::break_);
               older && older->isPropertySpecified(XFATag::overflowTarget)) {
        return older->getText(XFATag::overflowTarget);
    }
    return parent_ ? parent_->getOverflowTarget() : xqString();
}

bool XFABaseLayout::canSplit(XFANodeImpl& node)
{
    return layout_.canSplit(node);
}

bool XFABaseLayout::takesPartInLayout(XFANodeImpl& node)
{
    // A hidden field has a node, so that what shows the form can find it; it takes no room.
    if (node.isKindOf(classField)
        && node.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::hidden)
        return true;
    return layout_.takesPartInLayout(node);
}

bool XFABaseLayout::isSubformSet(XFANodeImpl& node)
{
    return layout_.isSubformSet(node);
}

bool XFABaseLayout::isHidden(XFANodeImpl& node)
{
    return layout_.isHidden(node);
}

std::vector<XFANode> XFABaseLayout::getChildrenToLayOut(XFANodeImpl& container)
{
    std::vector<XFANode> children;
    for (XFANodeImpl* child : container.children()) {
        // A child without an instance record is kept; only those marked as made by the layout are
        // left out, or a second walk would lay out their leaders as content.
        const XFAInstance* instance = XFAInstance::of(child);
        if (!instance || !instance->isMadeByLayout)
            children.emplace_back(child);
    }
    return children;
}

void XFABaseLayout::skip(XFANodeImpl& node)
{
    if (isHidden(node))
        layout_.noteHiddenNode(node);
    else
        layout_.noteSkippedNode(node);
}

void XFABaseLayout::layoutPageContent(XFALayoutPageState& state)
{
    XFAPageAreaImpl* pageArea = state.getPageArea();
    if (!pageArea)
        return;
    const XFATreeList content = pageArea->getPageContent();
    for (const XFATree& item : content->snapshot()) {
        auto* node = castObject<XFANodeImpl>(item.get());
        if (!IsNodeInModel(node))
            continue;
        // What stands on a page can't go on elsewhere.
        const auto own
            = CreateXFALayout(GetEffectiveXFALayoutStrategy(*node, layout_), layout_, nullptr);
        // Its parent is null, so it neither inherits the restrictions, leaders and overflow target
        // of the flow that is under way nor can start a new piece in it.
        own->restrict(noBreaks | positioned);
        own->layoutNode(state, *node);
    }
}
