/*
 * Lays out the cells of a table row and fits them to the table's columns. Each cell is first laid
 * out on its own into the row's node; then relayoutRow gives it the width of the columns it spans,
 * finds the tallest cell and stretches the others to it. As a new width can change a cell's
 * height, flowed cells are filled once with their height open and again when the row's height is
 * settled. While a column's width is unknown, a pass that isn't final stops before the stretching
 * and reports false, so that the row can be done again.
 */
#include "forms/xfa/layout/content/row_layout.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/content/slave_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/table_rows.h"

#include <algorithm>
#include <utility>

std::int64_t GetXFAColumnSpan(XFANodeImpl& cell)
{
    const std::int64_t span
        = cell.isValidAttribute(XFATag::colSpan) ? cell.getInteger(XFATag::colSpan) : 1;
    // -1 stands for all columns that are left, and callers must resolve it. Anything lower counts
    // as 1, so -5 gives 1, while 0 is passed on as it is.
    return span < -1 ? 1 : span;
}

// Adds up the columns that the cell covers. With widths 10, 20 and 30, a cell with a span of 2
// that follows a cell with a span of 1 starts at column 1 and ends before column 3, which gives
// 50. The result is empty if there is no table.
xqMeasurement GetXFACellWidth(XFALayoutPass& layout, XFANodeImpl& cell)
{
    XFANodeImpl& row = *cell.getParent();
    XFANodeImpl* table = row.getParent();
    // Rows may stand in subform sets, even nested ones, so these are passed over on the way up to
    // the table.
    while (table && table->getTag() == XFATag::subformSet)
        table = table->getParent();
    if (!table)
        return {};
    const std::vector<xqMeasurement> widths = XFAColumnWidths::of(*table).widths;
    const auto count = static_cast<std::int64_t>(widths.size());
    const auto spanOf = [&](XFANodeImpl& one, std::int64_t start) {
        const std::int64_t span = GetXFAColumnSpan(one);
        return span < 0 ? count - start : std::min(span, count);
    };
    std::int64_t start = 0;
    for (const XFANode& before : row.children()) {
        if (before.get() == &cell)
            break;
        // Hidden containers take up no columns, so the cells after them move forward.
        if (before->isContainer() && !layout.isHidden(*before))
            start += spanOf(*before, start);
    }
    const std::int64_t end = start + spanOf(cell, start);
    xqMeasurement width;
    for (; start < end; ++start) {
        // A negative width marks a column that isn't known yet. A sum without it, or one that runs
        // past the last column, would be too narrow, so no width is given at all.
        if (start >= count || widths[static_cast<std::size_t>(start)] < xqMeasurement())
            return {};
        width += widths[static_cast<std::size_t>(start)];
    }
    return width;
}

bool XFARowLayout::takesPartInLayout(XFANodeImpl& node)
{
    // A hidden field keeps its place.
    return (node.isKindOf(classField) && isHidden(node)) || getLayout().takesPartInLayout(node);
}

// Lays out the cells and then makes a first, not final, pass over their sizes. False means that a
// column's width was still unknown; a row that yields no node counts as done.
bool XFARowLayout::layoutRow(
    XFALayoutPageState& state, XFANodeImpl& row, const XFAColumnWidths& columns)
{
    bind(&row);
    prepare();
    layoutContainer(state);
    const XFALayoutNode node = getLastPiece();
    return !node || relayoutRow(*node, columns, false);
}

void XFARowLayout::layoutContainer(XFALayoutPageState& state)
{
    XFANodeImpl& row = *getNode();
    XFALayoutNode node = getLayout().findExistingLayoutNode(row);
    const bool isNew = !node;
    if (isNew)
        node = getLayout().createLayoutNode(row);
    state.appendToTop(*node);
    state.pushNode(node);
    beginPiece(node, state);
    // A row that has its node already keeps its cells, leader and trailer, and is only put in
    // place again.
    if (isNew) {
        if (hasBookend(XFALeaderKind::leader))
            insertLeader(state, XFALeaderKind::leader, XFALeaderOwner::bookend, false);
        for (const XFANode& cell : getChildrenToLayOut(row))
            if (IsNodeInModel(cell))
                layoutCell(*node, *cell);
        if (hasBookend(XFALeaderKind::trailer))
            insertLeader(state, XFALeaderKind::trailer, XFALeaderOwner::bookend, false);
    }
    state.popNode();
}

void XFARowLayout::layoutCell(XFALayoutNodeImpl& row, XFANodeImpl& cell)
{
    if (!takesPartInLayout(cell)) {
        if (!isSubformSet(cell))
            skip(cell);
        return;
    }
    // A row within a row is no cell and is left out.
    if (IsXFARow(cell))
        return;
    const Restricting whole(*this, noBreaks | positioned);
    // The cell gets a layout and a page state of its own, in which the row is the only node
    // pushed, so what it appends lands in the row. Both must outlive the nested layout, which
    // works on them.
    XFASlaveLayout apart(getLayout());
    XFALayoutPageState state;
    state.pushNode(&row);
    CreateXFALayout(GetEffectiveXFALayoutStrategy(cell, getLayout()), apart, this)
        ->layoutNode(state, cell);
}

namespace {

bool isFlowedCell(XFANodeImpl& formNode)
{
    using enum XFALayoutStrategy;
    if (formNode.getTag() != XFATag::subform && formNode.getTag() != XFATag::exclGroup)
        return false;
    const auto strategy = GetXFALayoutStrategy(formNode);
    // A missing strategy equals none of these. A group laid out as a row, but not itself a table
    // row, arrives here as lrTb or rlTb, so one cell can be flowed and a row of choices at once.
    return strategy == lrTb || strategy == rlTb || strategy == tb;
}

bool isRowOfChoices(XFANodeImpl& formNode)
{
    return formNode.getTag() == XFATag::exclGroup && IsLaidOutAsXFARow(formNode);
}

// What the row's own height leaves for its cells. The parts of one that is cut have their own.
xqMeasurement statedHeightOf(XFALayoutNodeImpl& row)
{
    if (row.isSplit())
        return {};
    auto* const formNode = castObject<XFAContainerImpl>(row.getFormNode().get());
    const XFATag stated = formNode && formNode->isHeightGrowable() ? XFATag::minH : XFATag::h;
    if (!formNode || !formNode->isPropertySpecified(stated))
        return {};
    // Border and margin are what the row's height has beyond its content. If the row is 24 high
    // with a content of 20, and 30 is stated, the cells get 30 - 4 = 26. The result never falls
    // below zero.
    const xqMeasurement around = row.getHeight() - row.getContentExtent().getHeight();
    return std::max(xqMeasurement(), GetXFABoxLength(formNode->getMeasurement(stated)) - around);
}

}

// The steps build on each other: widths first, then the heights that follow from them, then
// stretching, then the last filling of the cells. Returns whether all the widths that were needed
// were known, even in a final pass.
bool XFARowLayout::relayoutRow(XFALayoutNodeImpl& row, const XFAColumnWidths& columns, bool isFinal)
{
    const auto count = static_cast<std::int64_t>(columns.widths.size());
    const bool isOlder = getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v34Layout);
    std::int64_t cursor = 0, index = 0;
    bool areKnown = true;
    xqMeasurement height = statedHeightOf(row);
    std::vector<XFALayoutNodeImpl*> flowedCells, choiceRows;
    for (XFALayoutNodeImpl* cell : row.children()) {
        // The index counts hidden cells too, whereas the cursor moves only over columns that
        // visible cells cover.
        const std::int64_t place = index++;
        XFANodeImpl& formNode = *cell->getFormNode();
        if (isHidden(formNode))
            continue;
        std::int64_t span = 1;
        if (place < count) {
            span = GetXFAColumnSpan(formNode);
            // With 4 columns and the cursor at 1, a span of -1 becomes 3. Cells whose index lies
            // beyond the number of columns keep a span of 1.
            span = span == -1 ? count - cursor : std::min(span, count);
        }
        const bool isFlowed = isFlowedCell(formNode);
        // A cell that no longer fits, such as a span of 2 at column 3 of 4, keeps its own width
        // and leaves the cursor where it is. Its height still counts for the row.
        if (cursor + span <= count) {
            // Taken before the loop below, which moves the cursor past these columns.
            const auto own
                = std::span(columns.widths)
                      .subspan(static_cast<std::size_t>(cursor), static_cast<std::size_t>(span));
            xqMeasurement width;
            for (; span > 0; --span) {
                const xqMeasurement& column = columns.widths[static_cast<std::size_t>(cursor++)];
                if (column < xqMeasurement()) {
                    // From here on areKnown stays false for the rest of the row, so neither this
                    // cell nor those after it are resized. Cells before it have their widths
                    // already.
                    width = cell->getWidth();
                    areKnown = false;
                } else {
                    width += column;
                }
            }
            const bool isResized = areKnown && width != cell->getWidth() && cell->getBoxModel();
            if (isResized)
                cell->getBoxModel()->setWidth(width);
            if (areKnown && isRowOfChoices(formNode)) {
                spreadChoices(*cell, own);
                choiceRows.push_back(cell);
            }
            const XFALayoutNodeImpl* const first = cell->getFirstChild();
            // Filling to the new width can change the cell's height, so it has to happen before
            // the height is read below. Under the older layout, a cell with a single child is not
            // filled again here.
            if (isResized && isFlowed && first && (!isOlder || first->getNextSibling()))
                fillCell(*cell, false);
        }
        height = std::max(height, cell->getHeight());
        if (isFlowed)
            flowedCells.push_back(cell);
    }
    // Texts may yet wrap, and a cell that is stretched grows no more.
    if (!areKnown && !isFinal)
        return false;
    // This goes over hidden cells as well: they are stretched with the row though they had no say
    // in its height.
    for (XFALayoutNodeImpl* cell : row.children())
        if (cell->getBoxModel() && cell->getHeight() != height)
            cell->getBoxModel()->setSize(cell->getWidth(), height);
    // Comes after the cells are stretched, as the choices take the height of their group's
    // content.
    for (XFALayoutNodeImpl* cell : choiceRows)
        for (XFALayoutNodeImpl* choice : cell->children())
            if (choice->getBoxModel())
                choice->getBoxModel()->setSize(
                    choice->getWidth(), cell->getContentExtent().getHeight());
    // Now that the heights are settled, the contents are placed once more within them.
    for (XFALayoutNodeImpl* cell : flowedCells)
        fillCell(*cell, true);
    rearrange(row);
    return areKnown;
}

// The choices of a group that is a row stand in the columns that it covers, as cells do. But they
// stay side by side where one has a width of its own, or no room there.
void XFARowLayout::spreadChoices(XFALayoutNodeImpl& group, std::span<const xqMeasurement> columns)
{
    const xqMeasureRect content = group.getContentExtent();
    std::vector<std::pair<XFALayoutNodeImpl*, xqMeasurement>> choices;
    std::size_t column = 0;
    xqMeasurement left;
    for (XFALayoutNodeImpl* choice : group.children()) {
        XFANodeImpl& formNode = *choice->getFormNode();
        if (isHidden(formNode))
            continue;
        // Leaving here changes nothing in the group: widths are only collected in this loop, and
        // set after every choice has passed.
        if (column == columns.size() || !choice->getBoxModel()
            || formNode.isPropertySpecified(XFATag::w))
            return;
        const std::int64_t span = GetXFAColumnSpan(formNode);
        const std::size_t end = span < 0
            ? columns.size()
            : std::min(columns.size(), column + static_cast<std::size_t>(span));
        xqMeasurement right = left;
        for (; column < end; ++column)
            right += columns[column];
        // The group's border and margin are in the outer columns.
        const xqMeasurement width = std::min(right, content.x1()) - std::max(left, content.x0());
        if (width < choice->getWidth())
            return;
        choices.emplace_back(choice, width);
        left = right;
    }
    for (const auto& [choice, width] : choices)
        choice->getBoxModel()->setWidth(width);
}

// Places what a cell holds, inside its width; at last also inside its height, which then stays.
void XFARowLayout::fillCell(XFALayoutNodeImpl& cell, bool isFinal)
{
    FlowContainer container;
    configure(container, cell);
    const xqMeasureRect content = cell.getContentExtent();
    // The lower and upper limits are the same, so the contents can't change the width that the
    // columns gave the cell.
    container.setWidthRange(content.getWidth(), content.getWidth());
    const bool alignsAll
        = isFinal && getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout);
    // Only the last pass pins the height. Earlier ones leave it open, because relayoutRow still
    // has to learn how tall the cell becomes.
    if (isFinal)
        container.setHeightRange(content.getHeight(), content.getHeight());
    else
        container.setHeightRange({}, {MeasureUnit::inch, -1});
    if (XFANodeImpl* const para
        = alignsAll ? cell.getFormNode()->peekElement(XFATag::para) : nullptr) {
        const auto horizontal = para->getEnum<XFAHAlign>(XFATag::hAlign);
        // Other horizontal values leave the container's default as it was, whereas the vertical
        // alignment below is taken over whatever it is.
        if (horizontal == XFAHAlign::center || horizontal == XFAHAlign::right)
            container.defaultHAlign = horizontal;
        container.vAlign = para->getEnum<XFAVAlign>(XFATag::vAlign);
    }
    fill(container, cell, !alignsAll, !isFinal);
}
