#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class XFAFlowLayout;
class XFALayoutPass;

// Finds where what is laid out can be cut, and cuts it there.
class XFALayoutSplitter {
public:
    // The flow says what may be cut.
    XFALayoutSplitter(XFAFlowLayout& flow, XFALayoutPass& layout);

    // Whether there may be a place at all. What no content area holds has one in spite of its keep,
    // as long as rows or lines would be lost otherwise.
    bool mayCut(XFALayoutNodeImpl& node);
    // Whether the text of a field or draw goes on below that height.
    bool losesLines(XFALayoutNodeImpl& node, const xqMeasurement& height);
    // Whether people would miss what stands below that height: fields, or lines of text.
    bool losesContent(XFALayoutNodeImpl& node, const xqMeasurement& height);
    // The lowest place at or above that height; 0 or less when it must move as a whole.
    xqMeasurement findSplitHeight(XFALayoutNodeImpl& node, const xqMeasurement& height);
    struct Pieces {
        XFALayoutNode upper; // null when all of it moves; it has no parent then
        XFALayoutNode lower; // null when nothing is left to move
    };
    Pieces split(XFALayoutNodeImpl& node, const xqMeasurement& height);
    // At each page break in the text of a field or draw; without any, the node itself.
    std::vector<XFALayoutNode> splitAtPageBreaks(XFALayoutNodeImpl& node);

private:
    // Whether a text or a list that begins above that height goes on below it. What the form's
    // author has put there, a line in the margin say, makes no further page.
    bool outgrows(XFALayoutNodeImpl& node, const xqMeasurement& height);
    bool isCutByCells(XFALayoutNodeImpl& node); // each cell between its own lines
    bool staysAbove(XFALayoutNodeImpl& cell, const xqMeasurement& height);
    // These three give what comes below the line. A node that moves there as a whole is null then.
    // What is cut may grow, as its parts are level again: what stands below it makes room.
    XFALayoutNode splitAt(XFALayoutNode& node, const xqMeasurement& height, xqMeasurement& growth);
    XFALayoutNode splitLeaf(XFALayoutNode& node, const xqMeasurement& height, bool isForced);
    XFALayoutNode splitRow(
        XFALayoutNodeImpl& row, const xqMeasurement& height, xqMeasurement& growth);
    XFALayoutNode splitTable(XFALayoutNode& table, const xqMeasurement& height);
    XFALayoutNode splitContainer(
        XFALayoutNodeImpl& node, const xqMeasurement& height, xqMeasurement& growth);
    XFALayoutNode continuePiece(
        XFALayoutNodeImpl& node, const xqMeasurement& width, const xqMeasurement& height);

    XFAFlowLayout& flow_;
    XFALayoutPass& layout_;
    // How older forms are cut.
    bool cutsRowsAsOne_; // at one line through all cells
    bool keepsDistances_;
    bool cutsAnything_;
};
