#pragma once

#include "forms/fields/kinds/list_box/list_box_control.h"
#include "forms/fields/textedit/scrollbar/scroll.h"

// Where the rows of a list and its scroll bar are.
class CListBoxMetrics : public CPDTEMetrics {
public:
    CListBoxMetrics(const ListBoxSetup& setup, PageView pageView, bool rightToLeft);

    void setRect(const FixedRect& rect); // and lays out the scroll bar
    // What the margins leave, in local space: for the rows, and for the text in them.
    FixedRect getBorderRect() const;
    FixedRect getContentRect() const;
    DeviceRect localRectToDevice(const FixedRect& rect) const;
    FixedPoint devicePointToLocal(DevicePoint point) const;

    void layOutScrollBar(); // which has the same size at any zoom
    FixedRect getScrollBarRect() const { return getSubRect(scrollBar, true); }
    bool hasScrollBar() const { return getMaxTopItem() > 0; }
    bool isScrollBarLeft() const { return rightToLeft_; }

    // Rows. Each is as high as a line of the font unless its text needs more; how many fit is
    // counted in the usual height.
    void setFont(CosDoc document, Atom font, Fixed size);
    Fixed getLineHeight() const { return lineHeight_; }
    Fixed getDescent() const { return descent_; } // negative below the baseline
    Fixed getRowHeight() const { return rowHeight_; }
    void setRowHeight(Fixed height) { rowHeight_ = height; }
    void setItemCount(std::uint32_t count); // all of them as high as a line
    std::uint32_t getItemCount() const { return static_cast<std::uint32_t>(heights_.size()); }
    void setItemHeight(std::uint32_t index, Fixed height) { heights_[index] = height; }
    Fixed getItemHeight(std::uint32_t index) const;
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
    bool rightToLeft_;
    Fixed lineHeight_ = 0;
    Fixed descent_ = 0;
    Fixed rowHeight_ = 0;
    std::vector<Fixed> heights_; // 0: that of a line
    std::uint32_t topItem_ = 0;
};

// The bar of a list. Its thumb follows the pointer smoothly, and settles on an item in the end.
class CListBoxScroll : public CPDTEScrollBar {
public:
    CListBoxScroll(ListBoxEditControl& control, const PageViewHolder& holder);

    void setThumbItem(std::int32_t topItem);
    // How far the thumb has moved on from one item to the next, from 0 to 1.
    float getPartialItemOffset() const;

    bool isVisible() const override;
    void lineUp() override { moveBy(-1); }
    void lineDown() override { moveBy(1); }
    void pageUp() override { moveBy(-pageLength()); }
    void pageDown() override { moveBy(pageLength()); }

private:
    float getItemPosition() const;
    float getVisibleRatio() const override;
    void thumbDragged(float fraction) override;
    void thumbReleased() override;
    void moveBy(std::int32_t rows);
    std::int32_t pageLength() const;

    ListBoxEditControl& control_;
    const CListBoxMetrics& rows_;
};
