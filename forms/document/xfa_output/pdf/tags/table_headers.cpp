#include "forms/document/xfa_output/pdf/tags/table_headers.h"

#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>

namespace {

std::size_t columnOf(XFALayoutNodeImpl& cell)
{
    std::size_t column = 0;
    for (XFALayoutNodeImpl* before = cell.getPreviousSibling(); before;
         before = before->getPreviousSibling()) {
        const std::size_t count = GetColumnSpan(*before->getFormNode());
        column += count == toEndOfRow ? 1 : count;
    }
    return column;
}

bool isOtherSet(const XFANode& one, const XFANode& other)
{
    return one != other && GetXFATag(one) == XFATag::subformSet
        && GetXFATag(other) == XFATag::subformSet;
}

}

void PDFTableHeaders::addRow(XFALayoutNodeImpl& row, const Identify& identify)
{
    if (!row.getParent())
        return;
    Row& added = rows_.emplace_back(
        Row{row.getParent()->getFormNode(), row.getFormNode()->getParent(), {}});
    std::size_t column = 0;
    for (XFALayoutNodeImpl* cell : row.children()) {
        const XFANode& formNode = cell->getFormNode();
        const std::size_t count = GetColumnSpan(*formNode);
        column = count == toEndOfRow ? toEndOfRow : column + count;
        const bool hasId = IsXFAKindOf(formNode, classDraw) || IsXFAKindOf(formNode, classField);
        added.cells.push_back({column, formNode, hasId ? identify(*formNode) : xqString()});
        if (column == toEndOfRow)
            break;
    }
}

void PDFTableHeaders::dropRowsOf(const XFANodeImpl& table)
{
    std::erase_if(rows_, [&](const Row& row) { return row.table.get() == &table; });
}

std::vector<xqString> PDFTableHeaders::findFor(XFALayoutNodeImpl& cell) const
{
    std::vector<xqString> ids;
    if (rows_.empty() || !cell.getParent())
        return ids;

    // The tables around it, each with what leads in its row to the cell.
    std::vector<std::pair<const XFANodeImpl*, XFALayoutNodeImpl*>> tables;
    XFALayoutNodeImpl* inner = &cell;
    while (inner && inner->getParent()) {
        XFALayoutNodeImpl* table = inner->getParent()->getParent();
        if (table)
            tables.emplace_back(table->getFormNode().get(), inner);
        while (table && IsXFARowGroup(*table)) { // its columns are those of the table around it
            table = table->getParent();
            tables.emplace_back(table->getFormNode().get(), inner);
        }
        inner = table;
    }

    const XFANode owner = cell.getParent()->getFormNode()->getParent();
    for (const Row& row : rows_) {
        const auto found = std::ranges::find(
            tables, row.table.get(), &std::pair<const XFANodeImpl*, XFALayoutNodeImpl*>::first);
        if (found == tables.end() || isOtherSet(row.owner, owner))
            continue;
        const auto above
            = std::ranges::upper_bound(row.cells, columnOf(*found->second), {}, &Cell::end);
        if (above != row.cells.end() && !above->id.isEmpty()
            && above->formNode != cell.getFormNode())
            ids.push_back(above->id);
    }
    return ids;
}
