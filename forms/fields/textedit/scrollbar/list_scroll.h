#pragma once

#include "forms/fields/textedit/scrollbar/list_metrics.h"
#include "forms/fields/textedit/scrollbar/scroll.h"

namespace Ln {

// The bar of a list. Its thumb follows the pointer smoothly, and settles on an item in the end.
class CPDTEScroll : public CPDTEScrollBar {
public:
    CPDTEScroll(const PageViewHolder& holder, CPDTEMetrics& rows);

    void setThumbItem(std::int32_t topItem);
    // How far the thumb has moved on from one item to the next, from 0 to 1.
    float getPartialItemOffset() const;

    virtual void scrollToItem(std::int32_t index) = 0;
    virtual void scrollToFraction(float fraction) = 0;

private:
    float getItemPosition() const;
    float getVisibleRatio() const override;
    void thumbDragged(float fraction) override;
    void thumbReleased() override;

    const CPDTEMetrics& rows_;
};

}
