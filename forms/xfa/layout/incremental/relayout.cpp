/*
 * Repairs damaged nodes of a finished layout without laying out the whole form. RelayoutXFAPage()
 * walks down to the dirty nodes, with one object per level whose class fits the container's
 * strategy; children are repaired before their container, and a changed size is passed up through
 * flags in the parent's object. A false ends the walk at once and undoes nothing, so what was
 * repaired before stays changed and the caller can't rely on the page as it stands.
 * RebuildXFAPageContent() and LayoutXFAFormNode() make page content or a single node anew where a
 * repair in place isn't enough.
 */
#include "forms/xfa/layout/incremental/relayout.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/position_layout.h"
#include "forms/xfa/layout/content/row_layout.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/container.h"

#include <algorithm>
#include <utility>

// Whatever changes its size tells its container, up to the root subform. Nothing moves to another
// page: where that might be needed, the answer is false. Damage that nobody here repairs stays, and
// makes it false, too.

namespace {

using Node = XFALiveLayoutNodeImpl;

Node& asNode(XFALayoutNodeImpl& node)
{
    return Node::of(node);
}

// A node without a strategy counts as not flowed, and so do positioned ones and rows.
bool isFlowed(XFANodeImpl& formNode)
{
    using enum XFALayoutStrategy;
    const auto strategy = GetXFALayoutStrategy(formNode);
    return strategy == tb || strategy == lrTb || strategy == rlTb || strategy == table;
}

// A place in the walk down to what is damaged. Its node's children come first.
class IncrementalLayout {
public:
    IncrementalLayout(XFALayoutPass& layout, IncrementalLayout* parent)
        : layout_(layout)
        , parent_(parent)
    {
    }
    virtual ~IncrementalLayout() = default;
    IncrementalLayout(const IncrementalLayout&) = delete;

    bool relayoutNode(XFALayoutNodeImpl& node)
    {
        if (!node.isClean(false))
            return false;
        // Keeps the node alive while its children and the node itself are worked on.
        const XFALayoutNode held(&node);
        // Both are taken before the children are repaired, since their repair may already change
        // this node.
        const xqMeasureRect before = node.getNominalExtent(true);
        heightBefore_ = node.getHeight();
        for (XFALayoutNodeImpl* child = node.getFirstChild(); child;) {
            // Fetched beforehand, because a table replaces a damaged row by a new one and removes
            // the old.
            XFALayoutNodeImpl* const next = child->getNextSibling();
            if (child->isDirty(true) && !relayoutChild(*child))
                return false;
            child = next;
        }
        // Most often people have typed a value, and everything stays where it was.
        constexpr unsigned notOfValue = Node::allLayoutDamage & ~Node::ValueDamage;
        // Asked before relayoutSelf(), which clears the damage. A typed value alone doesn't count
        // as a changed layout, unless the extent turns out different below.
        layout_.hasLayoutChanged |= asNode(node).hasLayoutDamage(notOfValue);
        // A repair that leaves damage behind counts as failed, even if relayoutSelf() was content.
        if (!relayoutSelf(asNode(node)) || node.isDirty(false))
            return false;
        // The parent's object reads this flag in its own relayoutSelf(), which runs after its last
        // child, and so places its children again even if it has no damage itself.
        if (node.getNominalExtent(true) != before) {
            layout_.hasLayoutChanged = true;
            if (parent_)
                parent_->hasChangedChild_ = true;
        }
        // Kept apart from the flag above, because only a loss of height can make room for content
        // of a later page.
        if (parent_ && node.getHeight() < heightBefore_)
            parent_->hasLowerChild_ = true;
        return true;
    }

    virtual bool acceptsMoves() const { return false; } // of its children

protected:
    virtual bool relayoutChild(XFALayoutNodeImpl& child);
    virtual bool relayoutSelf(Node& node) = 0;

    // Only what stands where its form node says can follow that.
    bool move(Node& node)
    {
        // Under a positioned container or the page the node goes to its anchor again. In a flow
        // the container decides the place, so the damage is only cleared. A split parent is
        // refused, as its pieces have their own origins.
        if (!node.hasLayoutDamage(Node::TranslateDamage))
            return true;
        if (parent_ && parent_->acceptsMoves()) {
            if (node.getParent() && node.getParent()->isSplit())
                return false;
            node.placeByAnchor();
        }
        node.clearLayoutDamage(Node::TranslateDamage);
        node.setRenderDamage(Node::TranslateRenderDamage);
        return true;
    }
    // With the content area's end goes what stands on which page.
    bool fitsPage(Node& node) const
    {
        // Only a root subform is measured against its content area. With an area 700 high, growth
        // from 300 to 650 passes and growth to 720 fails. Shrinking from 720 to 300 fails as well,
        // because the old height counts too.
        const XFALayoutNodeImpl* const area
            = node.isRootSubform() ? node.getContentAreaNode() : nullptr;
        return !area || node.getHeight() == heightBefore_
            || std::max(node.getHeight(), heightBefore_) <= area->getHeight();
    }

    XFALayoutPass& layout_;
    IncrementalLayout* parent_;
    bool hasChangedChild_ = false;
    bool hasLowerChild_ = false;

private:
    xqMeasurement heightBefore_;
};

// Repairs a single field or draw: first its place, then its box, and last it picks the smallest
// render damage that still shows the change.
class FieldLayout final : public IncrementalLayout {
public:
    using IncrementalLayout::IncrementalLayout;

protected:
    bool relayoutSelf(Node& node) override
    {
        if (!node.isDirty(false))
            return true;
        // The pieces of a split field share one content, which can't be measured from one piece.
        if (node.isSplit())
            return false;
        // Remembered here, because move() clears this damage.
        const bool hasMoved = node.hasLayoutDamage(Node::TranslateDamage);
        if (!move(node))
            return false;
        if (hasMoved)
            node.setRenderDamage(Node::LocalRenderDamage);
        constexpr unsigned measured = Node::SizeDamage | Node::BoxModelDamage | Node::ValueDamage;
        // Without a box model nothing can be measured. Damage of that kind stays, and the check in
        // relayoutNode() sees it.
        if (!node.hasLayoutDamage(measured) || !node.getBoxModel())
            return true;

        // What the template brought to be drawn is no field yet, whose value could be refreshed.
        const bool isValueAlone = !node.hasLayoutDamage(Node::SizeDamage | Node::BoxModelDamage)
            && !node.getBoxModel()->hasRenderedContent();
        const xqMeasureRect before = node.getNominalExtent();
        auto* const container = castObject<XFAContainerImpl>(node.getFormNode().get());
        // Three ways to a new size: rendered content is resolved from its proxy, a box that only
        // stood in for a container that can grow is replaced by a real one, and any other is laid
        // out again in place.
        if (node.getBoxModel()->hasRenderedContent())
            node.resolveRenderProxy();
        else if (node.hasLayoutProxyBoxModel() && container
            && (container->isWidthGrowable() || container->isHeightGrowable()))
            node.resolveLayoutProxy(); // which stands only for what has a fixed size
        else
            node.getBoxModel()->relayout();
        node.clearLayoutDamage(measured);
        // With a new size, an anchor other than the top left corner gives another origin, so the
        // place has to be found again.
        if (parent_ && parent_->acceptsMoves())
            node.placeByAnchor();
        // Refreshing the value is enough only for a field whose value alone has changed and whose
        // extent is the same. Typing into a field of fixed size ends here; one that has grown, or
        // a draw, is drawn anew as a whole.
        node.setRenderDamage(isValueAlone && node.getNominalExtent() == before
                    && node.getFormNode()->isKindOf(classField)
                ? Node::ValueRenderDamage
                : Node::LocalRenderDamage);
        return true;
    }
};

// Repairs a container whose children stand where their form nodes say. They place themselves
// through acceptsMoves(), so what is left is mostly the container's own size.
class PositionLayout final : public IncrementalLayout {
public:
    using IncrementalLayout::IncrementalLayout;
    bool acceptsMoves() const override { return true; }

protected:
    bool relayoutSelf(Node& node) override
    {
        constexpr unsigned placed = Node::BoxModelDamage | Node::SizeDamage | Node::ChildAddedDamage
            | Node::ChildRemoveDamage;
        // A changed child is reason enough to measure again, even if the container has no damage
        // itself.
        if (!node.isDirty(false) && !hasChangedChild_)
            return true;
        // A piece alone doesn't know how high it may be.
        if (node.isSplit() || !move(node))
            return false;
        if (node.hasLayoutDamage(placed) || hasChangedChild_) {
            XFAPositionReLayout(layout_).relayout(node);
            node.clearLayoutDamage(placed);
            node.setRenderDamage(Node::LocalRenderDamage);
            if (parent_ && parent_->acceptsMoves())
                node.placeByAnchor();
        }
        // Asked last, since it compares the new height with the one from before the children's
        // repair.
        return fitsPage(node);
    }
};

// Repairs a container that sets its children one after another. It refuses whenever content might
// have to go to another page, forwards or back, since only a full pass can do that.
class FlowLayout : public IncrementalLayout {
public:
    using IncrementalLayout::IncrementalLayout;

protected:
    bool relayoutChild(XFALayoutNodeImpl& child) override
    {
        // Only growth is asked about here; what has become lower is judged by leavesRoom().
        const xqMeasurement before = child.getHeight();
        return IncrementalLayout::relayoutChild(child)
            && !(child.getHeight() > before && mayBeginEarlier(child));
    }
    bool relayoutSelf(Node& node) override
    {
        constexpr unsigned placed = Node::BoxModelDamage | Node::SizeDamage | Node::ChildAddedDamage
            | Node::ChildRemoveDamage;
        if (!node.isDirty(false) && !hasChangedChild_)
            return true;
        auto* const container = castObject<XFAContainerImpl>(node.getFormNode().get());
        // A piece of a container with fixed height can't tell how much of that height the other
        // pieces take.
        if ((node.isSplit() && container && !container->isHeightGrowable()) || leavesRoom(node)
            || !move(node))
            return false;
        if (node.hasLayoutDamage(placed) || hasChangedChild_) {
            // The old positions show afterwards which children have shifted. They are kept with
            // bare pointers, so relayout() must place the children and not replace them.
            std::vector<std::pair<XFALayoutNodeImpl*, xqMeasurePoint>> before;
            for (XFALayoutNodeImpl* child : node.children())
                before.emplace_back(child, child->getPosition());
            XFAFlowReLayout(layout_).relayout(node);
            node.clearLayoutDamage(placed);
            node.setRenderDamage(Node::LocalRenderDamage);
            // Children that only moved are marked as moved, in addition to the container's own
            // damage.
            for (const auto& [child, position] : before)
                if (child->getPosition() != position)
                    asNode(*child).setRenderDamage(Node::TranslateRenderDamage);
            if (parent_ && parent_->acceptsMoves())
                node.placeByAnchor();
        }
        return fitsPage(node);
    }

    // What has grown may be cut now, so that it begins at the end of the content area before, with
    // what is kept above it.
    bool mayBeginEarlier(XFALayoutNodeImpl& grown) const
    {
        // A flowed container may itself be cut, and its children went through this question when
        // they were repaired.
        if (isFlowed(*grown.getFormNode()))
            return false; // what has grown in it was asked
        // Climbs towards the root subform. On each level, a visible sibling wholly above, with no
        // keep on either side, shows that the grown one doesn't stand first in its piece, so it
        // can't move back. If there is none and the parent continues an earlier piece, it might.
        for (XFALayoutNodeImpl* node = &grown; node && !node->isRootSubform();
             node = node->getParent()) {
            for (XFALayoutNodeImpl* above = node->getPreviousSibling(); above;
                 above = above->getPreviousSibling()) {
                XFANodeImpl& formNode = *above->getFormNode();
                const XFAInstance* const instance = XFAInstance::of(&formNode);
                // Wholly above means that the bottom is no lower than the top: a sibling at 0 with
                // height 20 is above a node at 20, but not above one beside it in the same line.
                // What the layout made itself, such as a repeated header, doesn't count.
                if (above->getY() + above->getHeight() <= node->getY()
                    && !(instance && instance->isMadeByLayout) && !layout_.isHidden(formNode)
                    && !HasXFAKeep(formNode) && !HasXFAKeep(*node->getFormNode()))
                    return false;
            }
            if (node->getParent() && node->getParent()->getPreviousPiece())
                return true;
        }
        return false;
    }

private:
    // For what stands in another content area. Beside others, anything that changes may do so.
    bool leavesRoom(Node& node) const
    {
        // Matters only if the root subform goes on in another content area. In a layout with lines
        // even a narrower child may let the next one move up, so there any changed child is
        // enough.
        const XFALayoutNodeImpl* const root = node.findRootSubformNode();
        const auto strategy = GetXFALayoutStrategy(*node.getFormNode());
        const bool hasLines
            = strategy == XFALayoutStrategy::lrTb || strategy == XFALayoutStrategy::rlTb;
        return root && root->isSplit()
            && (hasLowerChild_ || node.hasLayoutDamage(Node::ChildRemoveDamage)
                || (hasLines && hasChangedChild_));
    }
};

// Repairs a table row by row. The column widths are read once, from the form node, and the table
// must not need to find them from its cells.
class TableLayout final : public FlowLayout {
public:
    TableLayout(XFALayoutPass& layout, IncrementalLayout* parent, XFANodeImpl& table)
        : FlowLayout(layout, parent)
        , columns_(XFAColumnWidths::of(table))
    {
    }

protected:
    bool relayoutChild(XFALayoutNodeImpl& child) override
    {
        if (!child.isRow())
            return FlowLayout::relayoutChild(child);
        // Damage that can't be mended by making the row again is left to the full pass.
        constexpr unsigned elsewhere = Node::PresenceDamage | Node::UnrepairableDamage;
        // A column of unknown width depends on the cells of all rows, so one row alone can't be
        // set.
        if (child.isSplit() || columns_.unknownCount > 0 || columns_.widths.empty()
            || asNode(child).hasLayoutDamage(elsewhere))
            return false;
        // Such a row has just been laid out and only has to be fitted to the columns.
        if (asNode(child).hasLayoutDamage(Node::NewRowDamage))
            return takeRow(child);
        // What has changed in a cell can change all of them.
        const XFALayoutNode row = LayoutXFAFormNode(layout_, *child.getFormNode());
        if (!row || !takeRow(*row))
            return false;
        XFALayoutNodeImpl& table = *child.getParent();
        // Set by hand, because a replaced row doesn't go through relayoutNode(), which does this
        // for others.
        hasLowerChild_ |= row->getHeight() < child.getHeight();
        // Asked while the old row is still in its place, because the siblings above it are looked
        // at.
        if (row->getHeight() > child.getHeight() && mayBeginEarlier(child))
            return false;
        // The new row goes in before the old one leaves, so that it gets the same place. The old
        // one isn't used after that.
        table.insertChild(*row, child);
        child.remove();
        // Makes relayoutSelf() place the rows again, even if the new one is as high as the old.
        asNode(table).addLayoutDamage(Node::ChildAddedDamage);
        return true;
    }

private:
    bool takeRow(XFALayoutNodeImpl& row)
    {
        // Four cells in a table of three columns have no width to take, so the row is refused.
        std::size_t cells = 0;
        for ([[maybe_unused]] const XFALayoutNodeImpl* cell : row.children())
            ++cells;
        if (cells > columns_.widths.size()
            || !XFARowLayout(layout_, nullptr).relayoutRow(row, columns_))
            return false;
        // The new row counts as repaired for layout, but must be drawn from the start.
        row.clearDirty(true);
        asNode(row).markNewSubtree();
        return true;
    }

    XFAColumnWidths columns_;
};

// A content area can only be moved here. Other damage to it stays and makes relayoutNode() answer
// false.
class ContentAreaLayout final : public IncrementalLayout {
public:
    using IncrementalLayout::IncrementalLayout;

protected:
    bool relayoutSelf(Node& node) override { return move(node); }
};

// Stands at the top of the walk and handles one part of the page for each call: the page area's
// own content, or what fills the content areas.
class PageLayout final : public IncrementalLayout {
public:
    PageLayout(XFALayoutPass& layout, XFAPagePart part)
        : IncrementalLayout(layout, nullptr)
        , part_(part)
    {
    }
    bool acceptsMoves() const override { return true; }

protected:
    bool relayoutChild(XFALayoutNodeImpl& child) override
    {
        const bool isPageContent = child.isPageAreaContent();
        // Children of the other part are passed over with true. Their damage stays for the call
        // that handles them.
        if (isPageContent != (part_ == XFAPagePart::pageArea))
            return true;
        const bool isDone = child.getFormNode()->getTag() == XFATag::contentArea
            ? ContentAreaLayout(layout_, this).relayoutNode(child)
            : IncrementalLayout::relayoutChild(child);
        // A failure in the page area's content doesn't end the walk: it is noted, and
        // relayoutSelf() makes that content anew. A failure elsewhere can't be made good here and
        // ends it.
        needsContent_ |= isPageContent && !isDone;
        return isPageContent || isDone;
    }
    bool relayoutSelf(Node& page) override
    {
        if (needsContent_)
            RebuildXFAPageContent(layout_, page);
        return true;
    }

private:
    XFAPagePart part_;
    bool needsContent_ = false;
};

// Chooses the class for a child by its kind and strategy. A tag that isn't known here gives false,
// and so the full pass.
bool IncrementalLayout::relayoutChild(XFALayoutNodeImpl& child)
{
    XFANodeImpl& formNode = *child.getFormNode();
    if (formNode.isKindOf(classField) || formNode.isKindOf(classDraw))
        return FieldLayout(layout_, this).relayoutNode(child);
    if (formNode.getTag() != XFATag::subform && formNode.getTag() != XFATag::exclGroup
        && formNode.getTag() != XFATag::area)
        return false;
    using enum XFALayoutStrategy;
    // A container that names no strategy is positioned.
    switch (GetXFALayoutStrategy(formNode).value_or(position)) {
    case lrTb:
    case rlTb:
    case tb:
        return FlowLayout(layout_, this).relayoutNode(child);
    case table:
        return TableLayout(layout_, this, formNode).relayoutNode(child);
    case position:
        return PositionLayout(layout_, this).relayoutNode(child);
    default:
        return false; // a row needs its table
    }
}

}

bool RelayoutXFAPage(XFALayoutPass& layout, XFALayoutNodeImpl& page, XFAPagePart part)
{
    // There is no parent, so a changed size of the page is told to nobody.
    return PageLayout(layout, part).relayoutNode(page);
}

bool RelayoutXFAFieldOrDraw(XFALayoutPass& layout, XFALayoutNodeImpl& node)
{
    // Without a parent no container hears of a new size and the node isn't placed by its anchor,
    // so a caller has to see to both.
    return FieldLayout(layout, nullptr).relayoutNode(node);
}

void RebuildXFAPageContent(XFALayoutPass& layout, XFALayoutNodeImpl& page)
{
    layout.hasLayoutChanged = true;
    const auto takeContent = [&] {
        // Collected before the removal, since removing a child would break the walk through its
        // siblings. The handles keep the nodes alive meanwhile.
        std::vector<XFALayoutNode> content;
        for (XFALayoutNodeImpl* child : page.children())
            if (child->isPageAreaContent())
                content.emplace_back(child);
        for (const XFALayoutNode& child : content)
            child->remove();
        return content;
    };
    // The result is dropped, and with it the old content.
    takeContent();
    const auto index = layout.getPageIndex(page);
    XFALayoutPageState state;
    // A page without an index has no side; isOddPage() is asked only when there is one.
    state.setPage(&page,
        !index                         ? XFAPageSide::none
            : layout.isOddPage(*index) ? XFAPageSide::odd
                                       : XFAPageSide::even);
    const auto placing = CreateXFALayout(XFALayoutStrategy::position, layout, nullptr);
    placing->restrict(XFABaseLayout::keepsSuspended);
    placing->layoutPageContent(state);

    XFALayoutNodeImpl* first = page.getFirstChild();
    while (first && first->isPageAreaContent())
        first = first->getNextSibling();
    // The fresh content is taken out again and put before the first child that isn't page content.
    // All go before that same child and so keep their order: body, c1, c2 becomes c1, c2, body.
    for (const XFALayoutNode& child : takeContent()) {
        if (first)
            page.insertChild(*child, *first);
        else
            page.appendChild(*child);
        if (auto* const node = castObject<Node>(child.get()))
            node->markNewSubtree();
    }
}

XFALayoutNode LayoutXFAFormNode(XFALayoutPass& layout, XFANodeImpl& formNode)
{
    // Without breaks the node comes out in one piece, so the last piece is the whole.
    constexpr unsigned whole
        = XFABaseLayout::noBreaks | XFABaseLayout::keepsSuspended | XFABaseLayout::positioned;
    XFALayoutPageState state;
    if (IsXFARow(formNode)) {
        // Between a row and its table other containers, such as subform sets, may stand; the
        // nearest subform decides.
        XFANodeImpl* table = formNode.getParent();
        while (table && table->getTag() != XFATag::subform)
            table = table->getParent();
        XFAColumnWidths columns;
        if (table && GetXFALayoutStrategy(*table) == XFALayoutStrategy::table)
            columns = XFAColumnWidths::of(*table);
        // Widths that are known only in part are dropped altogether, and the row is laid out
        // without given columns.
        if (columns.unknownCount > 0)
            columns = {};
        XFARowLayout row(layout, nullptr);
        row.restrict(whole);
        row.layoutRow(state, formNode, columns);
        // Callers have to expect null, as the table's repair does.
        return row.getLastPiece();
    }
    const auto own
        = CreateXFALayout(GetEffectiveXFALayoutStrategy(formNode, layout), layout, nullptr);
    own->restrict(whole);
    own->layoutNode(state, formNode);
    return own->getLastPiece();
}
