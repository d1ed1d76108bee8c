#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/access.h"

#include <map>
#include <unordered_map>
#include <vector>

// What one build of the tree knows of the form's tables, so that each cell is told of its column
// and of the headers above it.
class XFAAccessibleTables {
public:
    // The piece of a table on one page. It has the headers of the piece before until it has its
    // own.
    void addTable(XFALayoutNodeImpl& table, AccessibleObject object);
    // Nothing for a row or cell outside all tables.
    void addRow(XFALayoutNodeImpl& row);
    void addHeader(XFALayoutNodeImpl& cell, AccessibleObject object);
    void describeCell(XFALayoutNodeImpl& cell, AccessibleObject object);

private:
    struct Span {
        std::size_t first = 0, end = 0; // from 0; the second is behind it
    };
    struct Header {
        std::size_t end = 0;
        AccessibleObject object = nullptr;
    };
    struct HeaderRow {
        const XFALayoutNodeImpl* row = nullptr;
        std::map<std::size_t, Header> headers; // by their first columns
    };
    struct Table {
        AccessibleObject object = nullptr;
        std::uint32_t rowCount = 0;
        bool hasOwnHeaders = false;
        std::vector<HeaderRow> headerRows;
    };

    Table* findTable(const XFALayoutNodeImpl& row); // or null
    Span getCellColumns(XFALayoutNodeImpl& cell);

    std::unordered_map<const XFANodeImpl*, Table> tables_; // by what they show
    std::unordered_map<const XFALayoutNodeImpl*, Span> columns_; // of the rows that were asked for
};
