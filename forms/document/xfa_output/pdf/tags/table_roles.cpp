/*
 * Gives containers and cells the tags of tables and lists, and cells their scope, span and
 * headers. applyContainerRole changes the element that has just begun and records header rows in
 * headers_, applyCellRole looks them up for the cells, and endTableHeaders drops them or passes
 * them on when the table or group ends. The three therefore have to run in the order in which the
 * layout is walked through.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/template/containers/draw.h"

#include <algorithm>

// Tables and lists, as the form's own layout and the roles in it say.

namespace {

bool isInTable(const XFANodeImpl& formNode)
{
    // The search starts at the parent, so an outermost table isn't in a table itself.
    for (XFANodeImpl* node = formNode.getParent(); node; node = node->getParent())
        if (GetStatedXFALayout(*node) == XFALayoutStrategy::table)
            return true;
    return false;
}

bool isHeading(XFANodeImpl& cell)
{
    return GetXFAAssistRole(cell) == "TH"_xq;
}

// Some authors mark each heading, and not their row. One that is alone in all columns is that of a
// group of rows.
bool hasHeadingsAlone(XFANodeImpl& row)
{
    std::size_t headings = 0;
    for (XFANodeImpl* cell : row.children()) {
        if (!cell->isKindOf(classContainer) || !TakesUpXFARoom(*cell))
            continue;
        auto* const draw = castObject<XFADrawImpl>(cell);
        if (isHeading(*cell))
            ++headings;
        else if (!draw || !draw->getRawValue().trimBlank().isEmpty())
            return false;
    }
    // A blank cell beside the headings "Price" and "Amount" gives two, and the row heads its
    // columns. "Sofa" beside a plain "100" has returned false above, and one heading across all
    // columns counts just 1.
    return headings > 1;
}

// A table's row is one without being called so.
xqString roleOf(XFANodeImpl& subform)
{
    const xqString stated = GetXFAAssistRole(subform).value_or(xqString());
    // A stated role wins, even over the headings in the row. What is no row of a table gets an
    // empty role.
    if (!stated.isEmpty() || !IsXFARow(subform) || !isInTable(subform))
        return stated;
    return hasHeadingsAlone(subform) ? "TH"_xq : "TR"_xq;
}

}

void PDFTagger::applyContainerRole(XFALayoutNodeImpl& node)
{
    XFANodeImpl& subform = *node.getFormNode();
    const auto layout = GetStatedXFALayout(subform);
    if (!layout)
        return;
    const xqString role = roleOf(subform);
    const bool isTable = *layout == XFALayoutStrategy::table, isRow = IsXFARow(subform);
    // An outermost table starts without header rows. One inside another keeps them, as they head
    // its cells, too.
    if (isTable && !isInTable(subform))
        headers_.clear();
    // This is asked before isTable, since a group may have the layout of a table itself and would
    // become a Table inside the Table.
    if (IsXFARowGroup(node)) {
        // One in another has no tag of its own: a TBody holds rows alone.
        elements_.setType(currentElement,
            IsXFARowGroup(*node.getParent()) ? Atom{"NonStruct"_atom} : Atom{"TBody"_atom});
    } else if (isTable || (role == "Table"_xq && !isRow)) {
        elements_.setType(currentElement, "Table"_atom);
        if (driver_.getTargetVersion() >= 170)
            elements_.addTableSummary(currentElement, driver_.makeSpeakText(node));
    } else if (role == "TH"_xq || role == "TR"_xq || role == "TF"_xq) {
        elements_.setType(currentElement, "TR"_atom);
        // The IDs come from buildElementId, as those that applyCellRole sets do, so what a cell
        // names as its header is the ID of that element.
        if (role == "TH"_xq)
            headers_.addRow(node, [&](XFANodeImpl& cell) { return driver_.buildElementId(cell); });
    } else if (!isRow && role == "UL"_xq) {
        elements_.setType(currentElement, "L"_atom);
    } else if (!isRow && role == "LI"_xq) {
        elements_.setType(currentElement, "LI"_atom);
    }
}

void PDFTagger::applyCellRole(CosObj cell, XFALayoutNodeImpl& node)
{
    XFALayoutNodeImpl* parent = node.getParent();
    if (!parent || (parent->getFormNode()->getTag() != XFATag::subform && !parent->isRow()))
        return;
    XFANodeImpl& subform = *parent->getFormNode();
    if (!GetStatedXFALayout(subform))
        return;
    const xqString role = roleOf(subform);
    const bool isRow = role == "TR"_xq || role == "TF"_xq;
    Atom scope = Atom::none;
    // In a header row each cell heads its column, whether it is marked or not. In other rows a
    // marked cell heads its row.
    if (role == "TH"_xq)
        scope = "Column"_atom;
    else if (isRow && isHeading(*node.getFormNode()))
        scope = "Row"_atom;
    if (scope != Atom::none) {
        elements_.setType(cell, "TH"_atom);
        elements_.setStructElementId(cell, driver_.buildElementId(*node.getFormNode()));
    } else if (isRow) {
        elements_.setType(cell, "TD"_atom);
    }
    if (!IsXFARow(subform) && role != "TR"_xq)
        return;
    std::vector<xqString> headers = headers_.findFor(node);
    // The headings of the row follow those of the columns. The loop stops at the cell itself, so a
    // heading doesn't name itself or one behind it.
    for (XFALayoutNodeImpl* other = isRow ? parent->getFirstChild() : nullptr;
         other && other != &node; other = other->getNextSibling())
        if (isHeading(*other->getFormNode()))
            headers.push_back(driver_.buildElementId(*other->getFormNode()));
    elements_.addCellAttributes(cell, scope, GetXFACellSpan(node), headers);
}

void PDFTagger::endTableHeaders(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    const bool isGroup = IsXFARowGroup(node);
    if (!isGroup && GetStatedXFALayout(formNode) != XFALayoutStrategy::table)
        return;
    // A group that is repeated at the top of a page, as with a sum carried over, heads what
    // follows.
    const XFAInstance* const instance = XFAInstance::of(&formNode);
    // The rows of such a group move to its parent, where later rows still find them. Those of
    // another group end with it, so its headings don't reach the rows after it.
    if (instance && instance->isMadeByLayout && isGroup)
        headers_.passRowsOn(formNode, *node.getParent()->getFormNode());
    else
        headers_.dropRowsOf(formNode);
}
