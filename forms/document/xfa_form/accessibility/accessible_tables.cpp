#include "forms/document/xfa_form/accessibility/accessible_tables.h"

#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>

namespace {

// The most header rows of one piece of a table; further ones are no headers to the cells below.
constexpr std::size_t maxHeaderRows = 100;

}

void XFAAccessibleTables::addTable(XFALayoutNodeImpl& table, AccessibleObject object)
{
    Table& known = tables_[table.getFormNode().get()];
    known.object = object;
    known.rowCount = 0;
    known.hasOwnHeaders = false;
    const AccessibleTableInfo empty;
    Access.setTableInfo(object, &empty);
}

auto XFAAccessibleTables::findTable(const XFALayoutNodeImpl& row) -> Table*
{
    const auto found
        = row.getParent() ? tables_.find(row.getParent()->getFormNode().get()) : tables_.end();
    return found == tables_.end() ? nullptr : &found->second;
}

void XFAAccessibleTables::addRow(XFALayoutNodeImpl& row)
{
    Table* table = findTable(row);
    if (!table)
        return;
    AccessibleTableInfo info;
    info.rowCount = ++table->rowCount;
    Access.setTableInfo(table->object, &info);
}

auto XFAAccessibleTables::getCellColumns(XFALayoutNodeImpl& cell) -> Span
{
    if (const auto known = columns_.find(&cell); known != columns_.end())
        return known->second;
    std::size_t column = 0;
    for (XFALayoutNodeImpl* each : cell.getParent()->children()) {
        if (!TakesUpXFARoom(*each->getFormNode()))
            continue;
        const std::size_t span = GetColumnSpan(*each->getFormNode());
        const std::size_t end = span == toEndOfRow ? toEndOfRow : column + span;
        columns_[each] = {column, end};
        column = span == toEndOfRow ? column + 1 : end;
    }
    return columns_[&cell];
}

void XFAAccessibleTables::addHeader(XFALayoutNodeImpl& cell, AccessibleObject object)
{
    Table* table = cell.getParent() ? findTable(*cell.getParent()) : nullptr;
    if (!table)
        return;
    std::vector<HeaderRow>& rows = table->headerRows;
    if (!std::exchange(table->hasOwnHeaders, true))
        rows.clear();
    if (rows.empty() || rows.back().row != cell.getParent()) {
        if (rows.size() == maxHeaderRows)
            return;
        rows.push_back({cell.getParent(), {}});
    }
    const auto [first, end] = getCellColumns(cell);
    rows.back().headers[first] = {end, object};
}

void XFAAccessibleTables::describeCell(XFALayoutNodeImpl& cell, AccessibleObject object)
{
    const Table* table = cell.getParent() ? findTable(*cell.getParent()) : nullptr;
    if (!table)
        return;
    const std::size_t column = getCellColumns(cell).first;
    std::vector<AccessibleObject> headers;
    for (const HeaderRow& row : table->headerRows) {
        const auto behind = row.headers.upper_bound(column);
        if (behind != row.headers.begin() && std::prev(behind)->second.end > column)
            headers.push_back(std::prev(behind)->second.object);
    }
    AccessibleTableInfo info;
    info.mask = AccessibleTableInfo::cellField | AccessibleTableInfo::columnField
        | AccessibleTableInfo::headersField;
    info.rowCount = table->rowCount;
    info.cell = object;
    info.column = static_cast<std::uint32_t>(std::min<std::size_t>(column, 0x7FFFFFFF));
    info.headers = headers.data();
    info.headerCount = headers.size();
    Access.setTableInfo(table->object, &info);
}
