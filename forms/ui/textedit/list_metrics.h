#pragma once

#include "pellumo/api/types.h"

namespace Ln {

// Where a list lies on a page, as one page view shows it, and its rows in it.
//
// Local space is the list turned upright, from its lower left corner. The page that it lies on has
// to be the page view's current one wherever device space is involved.
class CPDTEMetrics {
public:
    CPDTEMetrics(PageView pageView, const FixedRect& rect, int rotation);
    virtual ~CPDTEMetrics() = default;

    virtual void setRect(const FixedRect& rect); // in page space
    const FixedRect& getRect() const { return rect_; }
    int getRotation() const { return rotation_; }
    PageView getPageView() const { return pageView_; }
    FixedRect getLocalRect() const;
    // What the margins leave, in local space: for the rows, and for the text in them.
    FixedRect getBorderRect() const;
    FixedRect getContentRect() const;
    void setBorderMargins(Fixed dx, Fixed dy) { borderMargins_ = {dx, dy}; }
    void setContentMargins(Fixed dx, Fixed dy) { contentMargins_ = {dx, dy}; }

    // The place of the scroll bar, in local space.
    void setScrollBarRect(const FixedRect& rect) { scrollBarRect_ = rect; }
    const FixedRect& getScrollBarRect() const { return scrollBarRect_; }

    FixedMatrix getLocalToPageMatrix() const;
    DeviceRect getDeviceRect() const;
    DeviceRect localRectToDevice(const FixedRect& rect) const;
    FixedPoint devicePointToLocal(DevicePoint point) const;

    // Rows. Each is as high as a line of the font unless it says otherwise; how many fit is counted
    // in the usual height.
    void setFont(CosDoc document, Atom font, Fixed size);
    Fixed getLineHeight() const { return lineHeight_; }
    Fixed getDescent() const { return descent_; } // negative below the baseline
    Fixed getRowHeight() const { return rowHeight_; }
    void setRowHeight(Fixed height) { rowHeight_ = height; }
    virtual void setItemCount(std::uint32_t count) { itemCount_ = count; }
    std::uint32_t getItemCount() const { return itemCount_; }
    virtual Fixed getItemHeight(std::uint32_t) const { return lineHeight_; }
    Fixed getRangeHeight(std::uint32_t first, std::uint32_t end) const;
    std::uint32_t getVisibleRows() const; // whole ones
    std::uint32_t getMaxTopItem() const; // with which the last item is shown
    std::uint32_t getTopItem() const { return topItem_; }
    void setTopItem(std::uint32_t index) { topItem_ = index; }
    std::uint32_t getLastVisibleItem() const;
    // The row above the first visible one for a point above it, the item count for one below all.
    std::uint32_t itemAtLocalPoint(FixedPoint point) const;

private:
    PageView pageView_;
    FixedRect rect_;
    int rotation_;
    FixedPoint borderMargins_;
    FixedPoint contentMargins_;
    FixedRect scrollBarRect_;
    Fixed lineHeight_ = 0;
    Fixed descent_ = 0;
    Fixed rowHeight_ = 0;
    std::uint32_t topItem_ = 0;
    std::uint32_t itemCount_ = 0;
};

}
