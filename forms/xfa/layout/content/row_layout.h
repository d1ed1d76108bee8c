#pragma once

#include "forms/xfa/layout/flow/flow_layout.h"

#include <span>

std::int64_t GetXFAColumnSpan(XFANodeImpl& cell); // -1 for all that are left

// A negative width isn't known yet.
struct XFAColumnWidths {
    std::vector<xqMeasurement> widths;
    std::size_t unknownCount = 0; // of those that "columnWidths" leaves open

    // The column widths of a table; empty for any other node.
    static XFAColumnWidths of(XFANodeImpl& table);
};

// That its columns have; 0 where it is open.
xqMeasurement GetXFACellWidth(XFALayoutPass& layout, XFANodeImpl& cell);

// One row of a table. Each cell is laid out for itself; nothing breaks or overflows there.
class XFARowLayout final : public XFAFlowLayout {
public:
    using XFAFlowLayout::XFAFlowLayout;

    // Both answer whether all columns that the cells need are known. Until they are, the cells
    // don't get the row's height, unless these widths are final.
    bool layoutRow(
        XFALayoutPageState& state, XFANodeImpl& row, const XFAColumnWidths& columns = {});
    bool relayoutRow(XFALayoutNodeImpl& row, const XFAColumnWidths& columns, bool isFinal = true);

    std::optional<xqMeasurement> checkOverflow(const XFALayoutObj&) override { return {}; }
    bool takesPartInLayout(XFANodeImpl& node) override;

protected:
    void layoutContainer(XFALayoutPageState& state) override;
    void finish() override { }

private:
    void layoutCell(XFALayoutNodeImpl& row, XFANodeImpl& cell);
    void spreadChoices(XFALayoutNodeImpl& group, std::span<const xqMeasurement> columns);
    void fillCell(XFALayoutNodeImpl& cell, bool isFinal);
};
