/*
 * Finds the header cells above a table's cell, and how many columns a cell covers. addRow keeps a
 * header row as a list of cells, each with the column behind it, and findFor compares a cell's own
 * column, counted from zero, with these ends in the tables around it. A header row therefore has
 * to be added before the cells below it ask. It stays in rows_ until its table is dropped, and
 * passRowsOn can hand it to the table around a group before that.
 */
#include "forms/document/xfa_output/pdf/tags/table_headers.h"

#include "forms/document/xfa_output/pdf/tags/struct_elements.h"
#include "forms/document/xfa_output/pdf/tags/tagger.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/row_layout.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>

namespace {

// Of a row's cells up to that one, which is null where there is none. Hidden fields have no column.
std::size_t countColumnsTo(XFALayoutNodeImpl* cell)
{
    std::size_t columns = 0;
    for (; cell; cell = cell->getPreviousSibling()) {
        const std::size_t span = GetColumnSpan(*cell->getFormNode());
        // A cell that runs to the end of the row counts as one column here, as its real width
        // depends on countColumns, which may itself count by this function.
        if (TakesUpXFARoom(*cell->getFormNode()))
            columns += span == toEndOfRow ? 1 : span;
    }
    return columns;
}

std::size_t columnOf(XFALayoutNodeImpl& cell)
{
    return countColumnsTo(cell.getPreviousSibling());
}

std::size_t countColumns(XFALayoutNodeImpl& table)
{
    // Stated widths decide. Without them the widest row does: rows of two and three plain cells
    // make three columns.
    std::size_t columns = XFAColumnWidths::of(*table.getFormNode()).widths.size();
    if (columns == 0)
        for (XFALayoutNodeImpl* row : table.children())
            columns = std::max(columns, countColumnsTo(row->getLastChild()));
    return columns;
}

bool isOtherSet(const XFANode& one, const XFANode& other)
{
    // The header row of one set doesn't head the cells of another. Where either owner is the table
    // itself, it does.
    return one != other && GetXFATag(one) == XFATag::subformSet
        && GetXFATag(other) == XFATag::subformSet;
}

}

std::size_t GetXFACellSpan(XFALayoutNodeImpl& cell)
{
    const std::size_t span = GetColumnSpan(*cell.getFormNode());
    XFALayoutNodeImpl* const table = cell.getParent() ? cell.getParent()->getParent() : nullptr;
    if (span == 1 || !table)
        return 1;
    const std::size_t columns = countColumns(*table), column = columnOf(cell);
    // In three columns, a cell that starts in column 1 and runs to the end covers min(span, 3 - 1)
    // = 2.
    return column < columns ? std::min(span, columns - column) : 1;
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
        if (!TakesUpXFARoom(*formNode))
            continue;
        const std::size_t count = GetColumnSpan(*formNode);
        // The ends add up: spans of 2 and 1 give the ends 2 and 3. Behind a cell that runs to the
        // end of the row there is no column left, hence the break below.
        column = count == toEndOfRow ? toEndOfRow : column + count;
        // A cell without an ID is kept all the same, so that the columns of the others stay right.
        // findFor passes over it.
        const bool hasId = formNode->getTag() != XFATag::draw || IsXFAContentDraw(*cell);
        added.cells.push_back({column, formNode, hasId ? identify(*formNode) : xqString()});
        if (column == toEndOfRow)
            break;
    }
}

void PDFTableHeaders::dropRowsOf(const XFANodeImpl& table)
{
    std::erase_if(rows_, [&](const Row& row) { return row.table.get() == &table; });
}

void PDFTableHeaders::passRowsOn(const XFANodeImpl& group, XFANodeImpl& table)
{
    for (Row& row : rows_)
        if (row.table.get() == &group)
            row.table = &table;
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
        // The first cell that ends behind the column covers it: with the ends 2 and 3, column 1
        // finds the first cell and column 2 the second. The search needs ends that ascend, as
        // addRow makes them.
        const auto above
            = std::ranges::upper_bound(row.cells, columnOf(*found->second), {}, &Cell::end);
        // A header row is recorded when it opens, before its cells are tagged, so a heading would
        // find itself here without the last comparison.
        if (above != row.cells.end() && !above->id.isEmpty()
            && above->formNode != cell.getFormNode())
            ids.push_back(above->id);
    }
    return ids;
}
