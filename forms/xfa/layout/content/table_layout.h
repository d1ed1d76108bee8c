#pragma once

#include "forms/xfa/layout/content/row_layout.h"

// Lays out all rows, finds the columns that fit them, and then lets the rows flow.
class XFATableLayout final : public XFAFlowLayout {
public:
    using XFAFlowLayout::XFAFlowLayout;

    void startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin) override;
    std::optional<xqMeasurement> checkOverflow(const XFALayoutObj& object) override;
    void layoutChild(XFALayoutPageState& state, XFANodeImpl& child) override;
    bool canSplit(XFANodeImpl& node) override;
    XFAFlowLayout* findTableOf(XFALeaderKind kind, XFANodeImpl& rows) override;
    xqMeasurement measureHeadings(XFANodeImpl& leader) override;
    void repeatHeadings(XFANodeImpl& part, XFANodeImpl& leader) override;

protected:
    void layoutContainer(XFALayoutPageState& state) override;
    void placeLeader(
        XFALayoutPageState& state, XFALeaderKind kind, XFANodeImpl& node, bool isForced) override;
    XFALayoutReferences::Size measureNode(XFANodeImpl& node) override;

private:
    void collectChild(XFALayoutPageState& state, XFANodeImpl& child);
    XFALayoutNode layoutRow(XFANodeImpl& row);
    void resolveColumnWidths();
    void placeRow(XFALayoutPageState& state, const XFALayoutNode& row, bool isForced);
    XFANode findHeading(XFANodeImpl& leader); // another one than that; or null

    bool isCollecting_ = false;
    // In the order of the form: rows that are laid out, and what isn't a row.
    struct Item {
        XFALayoutNode row;
        XFANode child; // null for both: where a subform set begins
    };
    void placeItems(XFALayoutPageState& state);
    void placeItem(XFALayoutPageState& state, const Item& item);
    std::vector<Item> items_;
    XFAColumnWidths columns_;
    std::size_t neededColumns_ = 0;
    bool hasUnresolvedColumns_ = false;
};
