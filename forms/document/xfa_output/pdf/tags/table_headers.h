#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <functional>

// How many columns of its table the cell covers.
std::size_t GetXFACellSpan(XFALayoutNodeImpl& cell);

// The header rows of the tables that are open, by which a cell learns what stands above it. Only
// those of its own page count, which are the ones that a reader sees.
class PDFTableHeaders {
public:
    using Identify = std::function<xqString(XFANodeImpl& cell)>;

    void addRow(XFALayoutNodeImpl& row, const Identify& identify);
    void dropRowsOf(const XFANodeImpl& table);
    void passRowsOn(const XFANodeImpl& group, XFANodeImpl& table); // to the table around it
    void clear() { rows_.clear(); }

    // The IDs of the cells above it, one for each header row, those of the tables around its own
    // included.
    std::vector<xqString> findFor(XFALayoutNodeImpl& cell) const;

private:
    struct Cell {
        std::size_t end; // the column behind it
        XFANode formNode;
        xqString id; // empty for one that has no element of its own
    };
    struct Row {
        XFANode table;
        XFANode owner; // the table, or a set of subforms in it
        std::vector<Cell> cells;
    };
    std::vector<Row> rows_;
};
