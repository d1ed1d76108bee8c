#pragma once

#include "forms/ui/textedit/list_metrics.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace Ln {

// The scroll bar of a list: two arrows and a thumb on a track, drawn onto the page view in the
// place that the list's metrics give it. What it moves is the subclass's.
class CPDTEScroll {
public:
    // The metrics must outlive the bar.
    CPDTEScroll(PageView pageView, std::int32_t page, CPDTEMetrics& metrics);
    virtual ~CPDTEScroll();
    CPDTEScroll(const CPDTEScroll&) = delete;
    CPDTEScroll& operator=(const CPDTEScroll&) = delete;

    // While registered it gets the clicks and moves of its page view before anybody else.
    void setRegistered(bool registered);
    void setPageNumber(std::int32_t page) { page_ = page; }
    // Transparent colours change nothing.
    void setColors(const ColorSpec& face, const ColorSpec& dark);

    void draw(DrawContext context);
    // These answer whether the point is the bar's. A click is followed until the release.
    bool adjustCursor(PageView pageView, std::int32_t x, std::int32_t y);
    bool click(PageView pageView, std::int32_t x, std::int32_t y);

    void setThumbFraction(float fraction);
    void setThumbItem(std::int32_t topItem);
    float getThumbFraction() const { return thumbFraction_; }
    // How far the thumb has moved on from one item to the next, from 0 to 1.
    float getPartialItemOffset() const;

    virtual bool isVisible() const = 0;
    virtual void scrollToItem(std::int32_t index) = 0;
    virtual void lineUp() = 0;
    virtual void lineDown() = 0;
    virtual void pageUp() = 0;
    virtual void pageDown() = 0;
    virtual void scrollToFraction(float fraction) = 0;

private:
    static constexpr Fixed smallestThumb = fixedFromInt(6);
    struct Parts {
        FixedRect startArrow, thumb, endArrow; // in local space
    };
    Parts getParts() const;
    bool isInBar(std::int32_t x, std::int32_t y) const;
    void repeatWhileHeld(const FixedRect& arrow, void (CPDTEScroll::*step)());
    void dragThumb(Fixed height);

    PageView pageView_;
    std::int32_t page_;
    CPDTEMetrics& metrics_;
    ColorSpec face_;
    ColorSpec dark_;
    float thumbFraction_ = 0;
    bool registered_ = false;
};

}
