#pragma once

#include "forms/fields/textedit/scrollbar/metrics.h"

namespace Ln {

// Where a list lies, and its rows in it.
class CPDTEMetrics : public ::CPDTEMetrics {
public:
    using ::CPDTEMetrics::CPDTEMetrics;

    // What the margins leave, in local space: for the rows, and for the text in them.
    FixedRect getBorderRect() const;
    FixedRect getContentRect() const;
    void setBorderMargins(Fixed dx, Fixed dy) { borderMargins_ = {dx, dy}; }
    void setContentMargins(Fixed dx, Fixed dy) { contentMargins_ = {dx, dy}; }
    FixedRect getScrollBarRect() const { return getSubRect(scrollBar, true); }

    FixedMatrix getPageToLocalMatrix() const;
    DeviceRect localRectToDevice(const FixedRect& rect) const;
    FixedPoint devicePointToLocal(DevicePoint point) const;

    // Rows. Each is as high as a line of the font unless it says otherwise; how many fit is counted
    // in the usual height.
    Fixed getRowHeight() const { return rowHeight_; }
    void setRowHeight(Fixed height) { rowHeight_ = height; }
    virtual Fixed getItemHeight(std::uint32_t) const { return getLineHeight(); }
    Fixed getRangeHeight(std::uint32_t first, std::uint32_t end) const;
    std::uint32_t getVisibleRows() const; // whole ones
    std::uint32_t getMaxTopItem() const; // with which the last item is shown
    std::uint32_t getTopItem() const { return topItem_; }
    void setTopItem(std::uint32_t index) { topItem_ = index; }
    std::uint32_t getLastVisibleItem() const;
    // The row above the first visible one for a point above it, the item count for one below all.
    std::uint32_t itemAtLocalPoint(FixedPoint point) const;

private:
    FixedPoint borderMargins_;
    FixedPoint contentMargins_;
    Fixed rowHeight_ = 0;
    std::uint32_t topItem_ = 0;
};

}
