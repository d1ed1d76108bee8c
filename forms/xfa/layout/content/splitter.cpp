/*
 * Cuts what is laid out at a height: the upper piece stays, the lower one goes on. The search
 * comes first: findSplitHeight raises the wished line until the children can bear it, and asks
 * itself again for each child. Then splitAt cuts there, and works down through rows, tables and
 * containers to the leaves. A height is measured from the top of the node in question, so a child
 * gets the height less its own y. At 0 or less all of a node moves, and from its full height on
 * nothing does.
 */
#include "forms/xfa/layout/content/splitter.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/flow/flow_layout.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/model/template_model.h"

#include <algorithm>
#include <utility>

// `lower` is what moves to the next content area. Where a node moves as a whole, nothing stays.

namespace {

const xqMeasurement nothing;

// Null for what has no lines that could stand on two pages: a list, drop-down or signature has a
// text, too.
XFABoxModelContentImpl* contentOf(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    const XFATag widget = GetXFATag(PeekXFAWidget(formNode));
    const bool isLeaf
        = !node.getFirstChild() && (formNode.isKindOf(classField) || formNode.isKindOf(classDraw));
    return isLeaf && widget != XFATag::choiceList && widget != XFATag::signature
        ? node.getBoxModel().as<XFABoxModelContentImpl>()
        : nullptr;
}

void resize(XFALayoutNodeImpl& node, const xqMeasurement& width, const xqMeasurement& height)
{
    if (node.getBoxModel())
        node.getBoxModel()->setSize(width, height);
}

// Whether all that a cell holds stands above that height. It may be higher only as its row is.
bool endsAbove(XFALayoutNodeImpl& cell, const xqMeasurement& height)
{
    if (height <= nothing || !cell.getBoxModel())
        return false;
    if (XFABoxModelContentImpl* const content = contentOf(cell))
        return content->canTextEndAbove(height);
    if (cell.getFirstChild()) {
        const xqMeasurement room = height - cell.getContentExtent().y0();
        return std::ranges::all_of(cell.children(),
            [&](XFALayoutNodeImpl* child) { return child->getY() + child->getHeight() <= room; });
    }
    XFABoxModelLayoutImpl& box = *cell.getBoxModel();
    const xqMeasurement width = box.getWidth(), stretched = box.getHeight();
    // A stretched cell has the height of its row, so the box is laid out anew to learn its own:
    // stretched to 50 with 20 of content, it does end above 30. Then it gets its old size back, as
    // this is only a question.
    box.relayout();
    box.setWidth(width);
    const bool isAbove = box.getHeight() <= height;
    box.setSize(width, stretched);
    return isAbove;
}

// The height that all of them have then, and the row too.
xqMeasurement levelCells(XFALayoutNodeImpl& row, const xqMeasurement& width)
{
    xqMeasurement height;
    for (const XFALayoutNodeImpl* cell : row.children())
        height = std::max(height, cell->getHeight());
    for (XFALayoutNodeImpl* cell : row.children())
        if (cell->getHeight() != height)
            resize(*cell, cell->getWidth(), height);
    resize(row, width, height);
    return height;
}

XFALayoutNode takeWhole(XFALayoutNode& node, const xqMeasurement& y)
{
    // Emptying the caller's handle is how callers learn that nothing stayed above the line.
    const XFALayoutNode whole = std::exchange(node, nullptr);
    if (whole->getParent())
        whole->remove();
    whole->setY(y);
    return whole;
}

// All that is left does so at every page: this is to take no longer than it must.
void moveBelow(XFALayoutNodeImpl& child, XFALayoutNodeImpl& next, const xqMeasurement& distance)
{
    // The distance is 0 or negative here: for a cut at 100, a child at 130 has -30 and stands at
    // 30 in the next piece.
    child.setY(nothing - distance);
    next.appendChild(child);
}

// Children may leave meanwhile.
template <class Visit> void forEachChild(XFALayoutNodeImpl& node, Visit visit)
{
    for (XFALayoutNodeImpl* child = node.getFirstChild(); child;) {
        // Read before the visit, which may put the child under another parent. The visitor has a
        // handle of its own and can empty it without ending the walk.
        XFALayoutNodeImpl* const next = child->getNextSibling();
        visit(XFALayoutNode(child));
        child = next;
    }
}

}

XFALayoutSplitter::XFALayoutSplitter(XFAFlowLayout& flow, XFALayoutPass& layout)
    : flow_(flow)
    , layout_(layout)
{
    const auto is = [&](XFACompatibilityFlag flag, XFACompatibilityFlags unless) {
        return layout.isCompatibilityFlagSet(flag) && !layout.hasLayoutOverride(unless);
    };
    cutsRowsAsOne_ = is(XFACompatibilityFlag::v30Layout, XFALayoutOverride::allowJaggedRowSplits);
    keepsDistances_ = is(XFACompatibilityFlag::v34Layout, XFALayoutOverride::allowDissonantSplits);
    cutsAnything_ = is(XFACompatibilityFlag::v35Layout, XFALayoutOverride::retainInfrangibleFields);
}

bool XFALayoutSplitter::mayCut(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    if (flow_.canSplit(formNode))
        return true;
    // The flow has said no, so only need can still allow a cut: the room ahead is known, the node
    // is higher than it, and it is divisible. With room for 250, a node of 300 gets past this and
    // one of 200 doesn't.
    const std::optional<xqMeasurement> room = flow_.getRoomAhead();
    if (!room || node.getHeight() <= *room || !layout_.isDivisible(formNode))
        return false;
    if (node.isPositionedSubform())
        return outgrows(node, *room);
    return node.getFirstChild() || losesLines(node, *room);
}

bool XFALayoutSplitter::outgrows(XFALayoutNodeImpl& node, const xqMeasurement& height)
{
    if (height <= nothing)
        return false;
    if (node.isPositionedSubform())
        return std::ranges::any_of(node.children(),
            [&](XFALayoutNodeImpl* child) { return outgrows(*child, height - child->getY()); });
    if (node.getFirstChild())
        return losesContent(node, height);
    // The order matters: only a yes from losesLines proves that there is content to ask for a
    // split height.
    auto* const leaf = castObject<XFAContainerImpl>(node.getFormNode().get());
    return leaf && leaf->isHeightGrowable() && losesLines(node, height)
        && contentOf(node)->getSplitHeight(height) > nothing;
}

// One line for all cells may not be found, and a row that no content area holds must be cut.
bool XFALayoutSplitter::isCutByCells(XFALayoutNodeImpl& node)
{
    const std::optional<xqMeasurement>& room = flow_.getRoomAhead();
    return node.isRow() && (!cutsRowsAsOne_ || (room && node.getHeight() > *room));
}

bool XFALayoutSplitter::losesLines(XFALayoutNodeImpl& node, const xqMeasurement& height)
{
    if (!layout_.isDivisible(*node.getFormNode()))
        return false;
    if (auto* const own = castObject<XFALiveLayoutNodeImpl>(&node))
        own->resolveLayoutProxy(); // which has a size, and no text
    XFABoxModelContentImpl* const content = contentOf(node);
    return content && content->getTextDisplay() && !content->isRotated()
        && !content->isTextAbove(height);
}

bool XFALayoutSplitter::losesContent(XFALayoutNodeImpl& node, const xqMeasurement& height)
{
    if (node.getFirstChild())
        return std::ranges::any_of(node.children(),
            [&](XFALayoutNodeImpl* child) { return losesContent(*child, height - child->getY()); });
    const XFANodeImpl& formNode = *node.getFormNode();
    // A field of 20 cut at 15 loses 5, and 5 * 4 isn't more than 20; at 14 it loses 6, and that
    // counts.
    if (formNode.isKindOf(classField))
        return (node.getHeight() - height) * 4 > node.getHeight(); // less can still be read
    return formNode.isKindOf(classDraw) && losesLines(node, height);
}

xqMeasurement XFALayoutSplitter::findSplitHeight(
    XFALayoutNodeImpl& node, const xqMeasurement& height)
{
    // All of the node is on one side. The height goes back unchanged, and with the child's y added
    // again it gives the caller the line it had.
    if (height <= nothing || height >= node.getHeight())
        return height;
    if (!mayCut(node))
        return nothing;
    if (!node.getFirstChild()) {
        XFABoxModelContentImpl* const content = contentOf(node);
        return content ? content->getSplitHeight(height) : height;
    }

    // What stands side by side at places of its own has lines of its own, too.
    const bool isJagged = isCutByCells(node) || node.isPositionedSubform();
    // In a jagged node, a child that is cut higher leaves the line of the others alone. Where this
    // holds, the children after it get the higher line too, but those before it aren't asked
    // again.
    const bool sinks
        = keepsDistances_ && !layout_.isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout);
    const bool minds = !layout_.isCompatibilityFlagSet(XFACompatibilityFlag::v34Layout)
        && !flow_.isRestricted(XFABaseLayout::keepsSuspended);
    // Each return to the first child comes with a smaller value, so the search ends, at the latest
    // when the line reaches the top.
    xqMeasurement line = height;
    bool hasCut = !isJagged;
    for (XFALayoutNodeImpl* child = node.getFirstChild(); child && line > nothing;) {
        XFALayoutNodeImpl* const previous = child->getPreviousSibling();
        xqMeasurement y = child->getY();
        if (y > line && node.isTable())
            break; // and so are all rows behind it
        if (isJagged && staysAbove(*child, line - y)) {
            child = child->getNextSibling();
            continue;
        }
        hasCut = true;
        // Say the line is at 100 and a child at 80 can't be cut: its own height is 0, so the line
        // goes up to 80 and the search begins anew. If an earlier text at 60 can then be cut only
        // 12 below its top, the line becomes 72.
        const xqMeasurement own = findSplitHeight(*child, line - y);
        // An own height of 0 also comes from a child that begins right at the line. If it is kept
        // with the one before it, at 50 say, the line goes up to 50, and the next round asks the
        // same about that one.
        if (own == nothing && minds && previous
            && flow_.isKeptTogether(previous->getFormNode().get(), *child->getFormNode()))
            y = std::min(y, previous->getY()); // positioned ones may stand in any order
        xqMeasurement lowest = own + y;
        // A text that goes on from another page may reach into what follows it.
        if (own <= nothing && previous && previous->getPreviousPiece() && previous->getY() < y)
            if (const xqMeasurement end = previous->getY() + previous->getHeight(); end <= height)
                lowest = std::max(lowest, end);
        // With such a text ending at 46 and the child behind it at 40, the line stops at 46. Going
        // up to 40 would cut the text once more.
        const bool isHigher = lowest < line;
        if (isHigher && (!isJagged || own <= nothing)) {
            // The objects before it must bear the new line, too.
            line = lowest;
            child = node.getFirstChild();
            continue;
        }
        if (isHigher && sinks)
            line = lowest;
        child = child->getNextSibling();
    }
    return hasCut ? line : nothing; // a row without more text moves as it is
}

// Such a cell needn't be cut, and so doesn't hinder the others.
bool XFALayoutSplitter::staysAbove(XFALayoutNodeImpl& cell, const xqMeasurement& height)
{
    return (!cell.getFirstChild() || !mayCut(cell)) && endsAbove(cell, height);
}

auto XFALayoutSplitter::split(XFALayoutNodeImpl& node, const xqMeasurement& height) -> Pieces
{
    Pieces pieces{.upper = &node, .lower = {}};
    xqMeasurement growth;
    pieces.lower = splitAt(pieces.upper, findSplitHeight(node, height), growth);
    return pieces;
}

XFALayoutNode XFALayoutSplitter::splitAt(
    XFALayoutNode& node, const xqMeasurement& height, xqMeasurement& growth)
{
    if (height >= node->getHeight())
        return nullptr;
    if (height <= nothing)
        return takeWhole(node, nothing - height);
    if (!cutsAnything_ && !mayCut(*node))
        return takeWhole(node, nothing);
    // Taken first, as the handle may be empty or stand for another node after the cut.
    const xqMeasurement x = node->getX();
    const XFALayoutNode lower = !node->getFirstChild() ? splitLeaf(node, height, false)
        : isCutByCells(*node)                          ? splitRow(*node, height, growth)
        : node->isTable() && !cutsRowsAsOne_           ? splitTable(node, height)
                                                       : splitContainer(*node, height, growth);
    if (lower)
        lower->setPosition({x, nothing});
    return lower;
}

XFALayoutNode XFALayoutSplitter::continuePiece(
    XFALayoutNodeImpl& node, const xqMeasurement& width, const xqMeasurement& height)
{
    const XFALayoutNode next = layout_.createLayoutNode(*node.getFormNode());
    node.linkNextPiece(*next);
    resize(*next, width, height);
    return next;
}

XFALayoutNode XFALayoutSplitter::splitLeaf(
    XFALayoutNode& node, const xqMeasurement& height, bool isForced)
{
    XFANodeImpl& formNode = *node->getFormNode();
    if (formNode.isKindOf(classField) || formNode.isKindOf(classDraw)) {
        // A box that can't be cut here gives no rest, nor does a missing box; then the whole node
        // moves.
        XFABoxModel rest
            = node->getBoxModel() ? node->getBoxModel()->split(height, isForced) : XFABoxModel();
        if (!rest)
            return takeWhole(node, nothing);
        const XFALayoutNode next = layout_.createLayoutNodeWithBoxModel(formNode, std::move(rest));
        node->linkNextPiece(*next);
        return next;
    }
    // A subform without children is only a height: one of 50 cut at 30 keeps 30 and gives 20.
    // Anything else stays above uncut.
    if (formNode.getTag() != XFATag::subform)
        return nullptr;
    const xqMeasurement width = node->getWidth();
    const XFALayoutNode next = continuePiece(*node, width, node->getHeight() - height);
    resize(*node, width, height);
    return next;
}

XFALayoutNode XFALayoutSplitter::splitRow(
    XFALayoutNodeImpl& row, const xqMeasurement& height, xqMeasurement& growth)
{
    const xqMeasurement width = row.getWidth(), before = row.getHeight();
    const XFALayoutNode next = continuePiece(row, width, before - height);
    forEachChild(row, [&](XFALayoutNode cell) {
        const xqMeasurement distance = height - cell->getY();
        XFALayoutNode rest;
        // A cell whose content ends above the line needs no cut, but the next row must still have
        // a cell in its column. The other two branches make that rest, and set its x, which
        // splitAt does for its own.
        if (distance >= cell->getHeight() || !staysAbove(*cell, distance)) {
            rest = splitAt(cell, distance, growth);
        } else if (XFABoxModelContentImpl* const content = contentOf(*cell)) {
            rest = layout_.createLayoutNodeWithBoxModel(
                *cell->getFormNode(), content->splitBelowText(distance));
            rest->setX(cell->getX());
            cell->linkNextPiece(*rest);
        } else {
            const xqMeasurement cellWidth = cell->getWidth();
            rest = layout_.createLayoutNodeWithBoxModel(
                *cell->getFormNode(), new XFABoxModelCellRestImpl(*cell->getBoxModel()));
            rest->setX(cell->getX());
            cell->linkNextPiece(*rest);
            // At height 0 the rest has no say in how high the new row becomes; levelCells
            // stretches it afterwards.
            resize(*rest, cellWidth, nothing);
            resize(*cell, cellWidth, distance);
        }
        if (rest)
            next->appendChild(*rest);
    });
    levelCells(row, width);
    // For a row of 50 cut at 30 whose rests level at 28, that is 30 + 28 - 50 = 8, by which what
    // follows must go down.
    growth += height + levelCells(*next, width) - before;
    return next;
}

// A long table is cut at each page. So it is the few rows above the line that leave it, for a new
// piece before it; all below stay in their node.
XFALayoutNode XFALayoutSplitter::splitTable(XFALayoutNode& table, const xqMeasurement& height)
{
    const XFALayoutNode lower = table;
    const xqMeasurement width = lower->getWidth();
    // From here on the caller's handle means the new piece above, and the old node with the rows
    // that remain is the lower one.
    table = layout_.createLayoutNode(*lower->getFormNode());
    table->setPosition(lower->getPosition());
    if (XFALayoutNodeImpl* const previous = lower->getPreviousPiece())
        previous->linkNextPiece(*table);
    else
        table->linkNextPiece(*lower);
    if (lower->getParent())
        lower->getParent()->insertChild(*table, *lower);

    xqMeasurement growth, moved;
    XFALayoutNodeImpl* next = lower->getFirstChild();
    // What was cut or moved earlier in this loop pushes the later rows down, so a row may now
    // begin below the line though it stood above it before.
    while (next && next->getY() + moved < height) {
        XFALayoutNode row = next;
        next = row->getNextSibling();
        row->setY(row->getY() + moved);
        // Asked before the cut, which may empty the handle.
        const bool isRow = row->isRow();
        const xqMeasurement distance = height - row->getY();
        const XFALayoutNode rest = splitAt(row, distance, growth);
        if (row)
            table->appendChild(*row);
        if (rest && next)
            lower->insertChild(*rest, *next);
        else if (rest)
            lower->appendChild(*rest);
        // A row at 80 that moves whole from a line at 100 leaves 20 empty. If it is 30 high, the
        // next row was at 110, counts as 130 and lands at 30 in the lower piece, right below the
        // moved one.
        if (isRow && row)
            moved += std::exchange(growth, {});
        else if (isRow && !cutsAnything_)
            moved += distance;
    }
    const xqMeasurement shift = moved - height;
    for (; next; next = next->getNextSibling())
        next->setY(next->getY() + shift);
    for (XFALayoutNodeImpl* piece : {table.get(), lower.get()}) {
        const XFALayoutNodeImpl* const last = piece->getLastChild();
        resize(*piece, width, last ? last->getY() + last->getHeight() : nothing);
    }
    return lower;
}

XFALayoutNode XFALayoutSplitter::splitContainer(
    XFALayoutNodeImpl& node, const xqMeasurement& height, xqMeasurement& growth)
{
    const xqMeasurement width = node.getWidth(), below = node.getHeight() - height;
    // A copy, as growth goes up with the cuts below: the children move down by what came before
    // this node, not by one another's growth.
    const xqMeasurement earlierGrowth = growth;
    const XFALayoutNode next = continuePiece(node, width, below);
    resize(node, width, height);
    xqMeasurement extension, tallest;
    std::vector<XFALayoutNodeImpl*> across;
    forEachChild(node, [&](XFALayoutNode child) {
        if (!keepsDistances_)
            child->setY(child->getY() + earlierGrowth);
        const xqMeasurement distance = height - child->getY();
        if (distance <= nothing) {
            moveBelow(*child, *next, distance);
            return;
        }
        // Taken before the cut, which shrinks the child, and for a table puts another node in its
        // place.
        const xqMeasurement before = child->getHeight();
        const XFALayoutNode rest = splitAt(child, distance, growth);
        if (!rest)
            return;
        next->appendChild(*rest);
        // A child at 60 of height 50, cut at 100, has 40 above the line; a rest of 15 instead of
        // 10 needs 5 more. If the child moves whole, the next piece needs the 40 as well.
        extension = std::max(extension, child ? distance + rest->getHeight() - before : distance);
        tallest = std::max(tallest, rest->getHeight());
        across.push_back(rest.get());
    });
    if (keepsDistances_ && extension <= nothing)
        return next;
    // What stood side by side across the line is level again, and the rest makes room.
    for (XFALayoutNodeImpl* rest : next->children()) {
        // What lay wholly below the line is pushed down, while the rests stay at the top and share
        // the height of the tallest.
        if (std::ranges::find(across, rest) == across.end())
            rest->setY(rest->getY() + extension);
        else if (rest->getHeight() != tallest)
            resize(*rest, rest->getWidth(), tallest);
    }
    resize(*next, width, below + extension);
    return next;
}

std::vector<XFALayoutNode> XFALayoutSplitter::splitAtPageBreaks(XFALayoutNodeImpl& node)
{
    std::vector<XFALayoutNode> pieces;
    XFALayoutNode current = &node;
    XFABoxModelContentImpl* const content = contentOf(node);
    xqMeasurement before;
    // The breaks count from the beginning of the whole text, but each cut is made in what is left.
    // With breaks at 100 and 250 and content that starts at 5, the cuts are at 105, and then at
    // 250 - 100 + 5 = 155 of the rest.
    for (const xqMeasurement& pageBreak :
        content ? content->getPageBreaks() : std::vector<xqMeasurement>()) {
        const xqMeasurement height
            = pageBreak - before + current->getContentExtent().getTopLeft().y;
        // If the box gives no rest even when forced, the whole piece goes on as the current one,
        // and nothing is added for this break.
        const XFALayoutNode rest = splitLeaf(current, height, true);
        if (current)
            pieces.push_back(current);
        current = rest;
        before = pageBreak;
        if (!current)
            return pieces;
    }
    pieces.push_back(current);
    return pieces;
}
