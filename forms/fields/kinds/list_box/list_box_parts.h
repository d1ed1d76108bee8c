#pragma once

#include "forms/fields/kinds/list_box/list_box_control.h"
#include "forms/fields/textedit/scrollbar/list_scroll.h"

// Where the rows of a list and its scroll bar are. A row whose text needs more has a height of its
// own.
class CListBoxMetrics : public Ln::CPDTEMetrics {
public:
    CListBoxMetrics(const ListBoxSetup& setup, PageView pageView, bool rightToLeft);

    void setRect(const FixedRect& rect) override;
    void setItemCount(std::uint32_t count) override;
    Fixed getItemHeight(std::uint32_t index) const override;
    void setItemHeight(std::uint32_t index, Fixed height) { heights_[index] = height; }

    void layOutScrollBar(); // which has the same size at any zoom
    bool hasScrollBar() const { return getMaxTopItem() > 0; }
    bool isScrollBarLeft() const { return rightToLeft_; }

private:
    bool rightToLeft_;
    std::vector<Fixed> heights_; // 0: the usual one
};

class CListBoxScroll : public Ln::CPDTEScroll {
public:
    CListBoxScroll(ListBoxEditControl& control, const PageViewHolder& holder);

    bool isVisible() const override;
    void scrollToItem(std::int32_t index) override;
    void lineUp() override { moveBy(-1); }
    void lineDown() override { moveBy(1); }
    void pageUp() override { moveBy(-pageLength()); }
    void pageDown() override { moveBy(pageLength()); }
    void scrollToFraction(float fraction) override;

private:
    void moveBy(std::int32_t rows);
    std::int32_t pageLength() const;

    ListBoxEditControl& control_;
};
