/*
 * Lays out a table in two rounds, since the width of an open column depends on all rows. First the
 * children are collected: rows are laid out apart and kept in items_, other content only noted.
 * Then open widths are settled from the cells, the rows get them, and the items are placed one
 * after the other with their breaks, keeps and overflow. isCollecting_ tells the overridden flow
 * methods which round it is. Rows repeated as leaders or trailers come during placing and use the
 * widths found before, so columns_ must be settled by then.
 */
#include "forms/xfa/layout/content/table_layout.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/slave_layout.h"
#include "forms/xfa/layout/flow/anonymous_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/occur.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/properties/caption.h"
#include "forms/xfa/template/queries/display_state.h"

#include "forms/engine/base/words.h"

#include <algorithm>

namespace {

constexpr xqMeasurement unknownWidth(MeasureUnit::inch, -1);

}

XFAColumnWidths XFAColumnWidths::of(XFANodeImpl& table)
{
    XFAColumnWidths columns;
    if (table.getTag() != XFATag::subform)
        return columns;
    for (const xqString& word : SplitIntoWords(table.getText(XFATag::columnWidths))) {
        if (columns.widths.size() == maxXFATableColumns)
            break;
        const xqMeasurement width = GetXFABoxLength(xqMeasurement(word));
        // A width of 0 is as open as a negative one: "2in -1 1in" gives 2in, unknown and 1in, with
        // an unknownCount of 1.
        const bool isKnown = width > xqMeasurement();
        columns.widths.push_back(isKnown ? width : unknownWidth);
        columns.unknownCount += !isKnown;
    }
    return columns;
}

void XFATableLayout::layoutContainer(XFALayoutPageState& state)
{
    XFANodeImpl& table = *getNode();
    columns_ = XFAColumnWidths::of(table);
    isCollecting_ = true;
    for (const XFANode& child : getChildrenToLayOut(table))
        if (IsNodeInModel(child))
            collectChild(state, *child);
    isCollecting_ = false;
    // Rows are laid out a second time only if something was open: a width in the list, a column
    // that a row missed, or more cells than the list has widths.
    if (columns_.unknownCount > 0 || hasUnresolvedColumns_
        || columns_.widths.size() < neededColumns_) {
        resolveColumnWidths();
        for (const Item& item : items_)
            if (item.row)
                XFARowLayout(getLayout(), nullptr).relayoutRow(*item.row, columns_);
    }
    hasUnresolvedColumns_ = false;

    layoutBetweenBookends(state, [&] { placeItems(state); });
}

void XFATableLayout::collectChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    const bool isOlder = getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout);
    if (isSubformSet(child)) {
        // The empty item marks where the set begins. When its turn comes, placeItem forgets the
        // previous object there, so nothing before the set is tied to what is in it.
        if (isOlder && !getLayout().hasLayoutOverride(XFALayoutOverride::streamLineLayout))
            items_.emplace_back();
        const Restricting collecting(*this, positioned | keepsSuspended);
        XFAAnonymousLayout(getLayout(), this).layoutSet(state, child);
    } else if (!takesPartInLayout(child)) {
        skip(child);
    } else if (!IsXFARow(child)
        || (isOlder && GetXFALayoutStrategy(child) == XFALayoutStrategy::rlRow
            && HasXFAPlaces(child))) {
        items_.push_back({.row = {}, .child = &child});
    } else if (const XFALayoutNode row = layoutRow(child)) {
        items_.push_back({.row = row, .child = {}});
    }
}

XFALayoutNode XFATableLayout::layoutRow(XFANodeImpl& row)
{
    // The row gets a pass and a page state of its own, so that laying it out doesn't touch the
    // page on which the table stands. It has no parent until placeRow gives it one.
    XFASlaveLayout apart(getLayout());
    XFALayoutPageState state;
    XFARowLayout layout(apart, this);
    layout.restrict(noBreaks | positioned);
    // Collected over all rows: one with open columns is enough for the second layout.
    hasUnresolvedColumns_ |= !layout.layoutRow(state, row, columns_);
    const XFALayoutNode node = layout.getLastPiece();
    if (!node)
        return nullptr;
    const auto cells = std::ranges::count_if(node->children(),
        [this](XFALayoutNodeImpl* cell) { return !isHidden(*cell->getFormNode()); });
    // This never goes down from row to row and stops at the limit. It counts cells, not what they
    // span; resolveColumnWidths adds the spanned columns.
    neededColumns_
        = std::clamp(static_cast<std::size_t>(cells), neededColumns_, maxXFATableColumns);
    return node;
}

// A column that nobody gives a width is as wide as its widest cell; one that spans several counts
// as an equal part for each.
void XFATableLayout::resolveColumnWidths()
{
    struct Column {
        xqMeasurement width;
        std::size_t end = 0; // how far the cells go that cover it
    };
    std::vector<Column> found;
    for (const Item& item : items_) {
        std::size_t start = 0;
        for (XFALayoutNodeImpl* cell :
            item.row ? item.row->children() : XFAChildRange<XFALayoutNodeImpl>(nullptr)) {
            if (isHidden(*cell->getFormNode()))
                continue;
            const std::int64_t span = GetXFAColumnSpan(*cell->getFormNode());
            // A cell that takes all columns that are left has a span of -1. It tells nothing about
            // single widths, and no cell can follow it.
            if (span <= 0 || start == maxXFATableColumns)
                break;
            const std::size_t end
                = start + std::min(static_cast<std::size_t>(span), maxXFATableColumns - start);
            found.resize(std::max(found.size(), end));
            // A cell of 6in over 3 columns asks for 2in in each, and each notes where the cell
            // ends.
            for (const xqMeasurement width = cell->getWidth() / span; start < end; ++start)
                found[start]
                    = {std::max(found[start].width, width), std::max(found[start].end, end)};
        }
    }
    std::vector<xqMeasurement>& widths = columns_.widths;
    for (std::size_t i = 0; i < neededColumns_; ++i) {
        if (i == widths.size())
            widths.emplace_back();
        else if (widths[i] >= xqMeasurement())
            continue;
        if (i >= found.size() || found[i].end == 0)
            continue;
        widths[i] = std::max(widths[i], found[i].width);
        // The loop's bound may rise here. If the widest row has two cells and the second spans 3
        // columns, neededColumns_ starts at 2; column 1, counted from 0, is covered up to 4, so
        // the loop goes on through columns 2 and 3, which no count of cells would have reached.
        neededColumns_ = std::max(neededColumns_, found[i].end);
    }
    columns_.unknownCount = 0;
}

void XFATableLayout::placeItems(XFALayoutPageState& state)
{
    for (std::size_t i = 0; i < items_.size(); ++i) {
        // Taken out of the list, so the table holds no row that has already been placed.
        const Item item = std::exchange(items_[i], {});
        // What is at the foot of each content area needn't follow the last row or group.
        isPlacingLast_ = i + 1 == items_.size()
            && !getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v34Layout);
        if (isPlacingLast_)
            renewTrailerReservation();
        placeItem(state, item);
        if (std::exchange(isPlacingLast_, false))
            renewTrailerReservation();
    }
}

void XFATableLayout::placeItem(XFALayoutPageState& state, const Item& item)
{
    if (!item.row) {
        if (!item.child)
            forgetPrevious();
        else if (IsNodeInModel(item.child))
            layoutChild(state, *item.child);
        return;
    }
    const XFANode& row = item.row->getFormNode();
    if (!IsNodeInModel(row))
        return;
    applyBreaksBefore(state, *row, true);
    // Asked again, as the break just applied may have taken the row's node out of the form.
    if (!IsNodeInModel(row))
        return;
    joinKeepChain(state, *row);
    placeRow(state, item.row, false);
    state.hasPlaced = true;
    if (IsNodeInModel(row))
        applyBreaksAfter(state, *row, true);
}

void XFATableLayout::placeRow(XFALayoutPageState& state, const XFALayoutNode& row, bool isForced)
{
    // What is repeated while a row moves on is no link of the chain that moves with it.
    const bool isOwnRow = !isInsertingLeader() && !isInsertingTrailer();
    if (isOwnRow)
        beginChildOverflowScope(*row->getFormNode());
    if (!row->getParent())
        state.appendToTop(*row);
    placeLaidOut(state, row, isForced, false);
    // Placing may have cut the row, and what comes next follows its last piece.
    if (isOwnRow)
        trackKeepChain(*row->getLastPiece());
    hasForcedOverflow_ = false;
}

void XFATableLayout::placeLeader(
    XFALayoutPageState& state, XFALeaderKind kind, XFANodeImpl& node, bool isForced)
{
    if (isSubformSet(node)) {
        for (const XFANode& child : node.children().snapshot())
            placeLeader(state, kind, *child, isForced);
    } else if (!IsXFARow(node)) {
        if (node.getTag() == XFATag::subform)
            XFAFlowLayout::placeLeader(state, kind, node, isForced);
    } else {
        // Cleared first, so that afterwards it speaks of this row alone. The widths aren't
        // resolved anew: a repeated row takes those of the table, or its cells wouldn't stand
        // below the others.
        hasUnresolvedColumns_ = false;
        const XFALayoutNode row = layoutRow(node);
        if (!row)
            return;
        if (std::exchange(hasUnresolvedColumns_, false))
            XFARowLayout(getLayout(), nullptr).relayoutRow(*row, columns_);
        placeRow(state, row,
            isForced || kind == XFALeaderKind::trailer
                || getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v29Layout));
    }
}

// While rows are collected, they stand nowhere yet.

void XFATableLayout::layoutChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    if (isCollecting_)
        collectChild(state, child);
    else
        XFAFlowLayout::layoutChild(state, child);
}

void XFATableLayout::startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin)
{
    if (!isCollecting_)
        XFAFlowLayout::startNewPiece(state, origin);
}

std::optional<xqMeasurement> XFATableLayout::checkOverflow(const XFALayoutObj& object)
{
    return isCollecting_ ? std::nullopt : XFAFlowLayout::checkOverflow(object);
}

bool XFATableLayout::canSplit(XFANodeImpl& node)
{
    if (node.getTag() != XFATag::subform || isInsertingLeader() || isInsertingTrailer())
        return XFAFlowLayout::canSplit(node);
    return XFAKeepImpl::getIntact(node) == XFAKeepWith::none && !isHeading(node);
}

// It has them among its own, or names them for its overflow.
XFAFlowLayout* XFATableLayout::findTableOf(XFALeaderKind kind, XFANodeImpl& rows)
{
    XFANodeImpl* const design = GetXFATemplateNode(rows);
    const XFANode own = findLeader(kind, XFALeaderOwner::overflow, true);
    const bool isNamedHere = (kind == XFALeaderKind::leader ? leaders_ : trailers_).has_value();
    const bool isAmongRows = design && design->getParent() == GetXFATemplateNode(*getNode());
    return own && GetXFATemplateNode(*own) == design && (isNamedHere || isAmongRows)
        ? this
        : XFAFlowLayout::findTableOf(kind, rows);
}

// The leader that is one of the table's rows from its beginning.
XFANode XFATableLayout::findHeading(XFANodeImpl& leader)
{
    const XFANode heading
        = leaders_ ? findLeader(XFALeaderKind::leader, XFALeaderOwner::overflow, true) : nullptr;
    XFANodeImpl* const design = heading ? GetXFATemplateNode(*heading) : nullptr;
    if (!design || design->getParent() != GetXFATemplateNode(*getNode())
        || design == GetXFATemplateNode(leader))
        return nullptr;
    // Without an occur element the heading counts as present. With a minimum of 0 it needn't be
    // there from the beginning, so it isn't one of the rows that must be repeated.
    auto* const occur = castObject<XFAOccurImpl>(design->peekElement(XFATag::occur));
    return occur && occur->getMin() == 0 ? nullptr : heading;
}

xqMeasurement XFATableLayout::measureHeadings(XFANodeImpl& leader)
{
    const XFANode heading = findHeading(leader);
    return XFAFlowLayout::measureHeadings(leader)
        + (heading ? measureNode(*heading).height : xqMeasurement());
}

void XFATableLayout::repeatHeadings(XFANodeImpl& part, XFANodeImpl& leader)
{
    // Set before the base class repeats anything, and only if there is a heading besides the
    // leader itself.
    if (findHeading(leader))
        startingChild_ = &part;
    XFAFlowLayout::repeatHeadings(part, leader);
}

XFALayoutReferences::Size XFATableLayout::measureNode(XFANodeImpl& node)
{
    const bool isRow = IsXFARow(node);
    if (!isRow && !isSubformSet(node))
        return XFAFlowLayout::measureNode(node);
    XFALayoutReferences::Size size;
    for (XFANodeImpl* child : node.children()) {
        if (!child->isContainer())
            continue;
        // Cells stand side by side, rows one below the other. Cells of 2in by 0.5in and 3in by
        // 0.3in make a row of 5in by 0.5in, and a set of two such rows is 5in by 1in.
        const auto own = isRow ? XFAFlowLayout::measureNode(*child) : measureNode(*child);
        size.width = isRow ? size.width + own.width : std::max(size.width, own.width);
        size.height = isRow ? std::max(size.height, own.height) : size.height + own.height;
    }
    return size;
}
