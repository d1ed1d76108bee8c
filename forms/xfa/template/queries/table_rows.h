#pragma once

#include "forms/xfa/dom/node/node.h"

#include <vector>

// What the rows of a template's or form's tables say, for those who don't see the page.

struct XFATableCell {
    XFANodeImpl* node;
    std::size_t column, end; // the last one may go on to toEndOfRow
};

bool IsXFATable(XFANodeImpl& node);
bool IsLaidOutAsXFARow(XFANodeImpl& node);
bool IsXFATableRow(XFANodeImpl& node); // a subform, or a group of choices
XFANodeImpl* GetTableOfXFARow(XFANodeImpl& row); // null without one
bool TakesRoomInXFATable(XFANodeImpl& cell); // or else the next has its column
std::vector<XFATableCell> GetXFATableCells(XFANodeImpl& row); // those that take room

bool IsMarkedAsXFAHeader(XFANodeImpl& node);
// Of a draw, or of a field that comes with the data and that nobody fills in; else empty.
xqString GetXFACellText(XFANodeImpl& cell);

struct XFATableHeaders {
    xqString column, group;
    bool areOfOthers = false; // the row is no part of what they head, and has none
};
// What stands above all columns of the row from the first up to the end, and the heading of its
// group of rows.
XFATableHeaders GetXFATableHeaders(XFANodeImpl& row, std::size_t first, std::size_t end);
