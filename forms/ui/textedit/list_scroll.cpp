/*
 * Places the parts of a list's scroll bar and turns pointer input into scrolling. The host calls
 * two free procedures with the bar as their data, and they pass the event on to it; points are
 * then compared in the local space of the list's metrics. The thumb's place is kept as a fraction
 * of the furthest top item, which layout, dragging and item offsets share. A press is followed in
 * a loop until the button is up, and the scrolling itself is left to the subclass.
 */
#include "forms/ui/textedit/list_scroll.h"

#include "forms/appearance/content/geometry.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

namespace Ln {

CPDTEScroll::CPDTEScroll(PageView pageView, std::int32_t page, CPDTEMetrics& metrics)
    : pageView_(pageView)
    , page_(page)
    , metrics_(metrics)
{
    face_.set(ColorSpec::gray, fixedOne);
}

CPDTEScroll::~CPDTEScroll()
{
    // The host holds a plain pointer to this bar, so it has to be withdrawn before the bar is
    // gone.
    setRegistered(false);
}

void CPDTEScroll::setColors(const ColorSpec& face, const ColorSpec& dark)
{
    ColorSpec white;
    white.set(ColorSpec::rgb, fixedOne, fixedOne, fixedOne);
    if (!face.isSpace(ColorSpec::transparent))
        face_ = face;
    if (!dark.isSpace(ColorSpec::transparent) && dark != white)
        dark_ = dark;
}

// The host's procedures

namespace {

bool clickProc(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* scroll)
{
    return static_cast<CPDTEScroll*>(scroll)->click(pageView, x, y);
}

bool cursorProc(PageView pageView, std::int32_t x, std::int32_t y, void* scroll)
{
    return static_cast<CPDTEScroll*>(scroll)->adjustCursor(pageView, x, y);
}

}

void CPDTEScroll::setRegistered(bool registered)
{
    // Only a change goes on to the host, so repeated calls don't register or unregister twice.
    if (std::exchange(registered_, registered) == registered)
        return;
    if (registered) {
        PeluView.registerClickProc(hostCallback<clickProc>(), this);
        PeluView.registerCursorProc(hostCallback<cursorProc>(), this);
    } else {
        PeluView.unregisterClickProc(hostCallback<clickProc>(), this);
        PeluView.unregisterCursorProc(hostCallback<cursorProc>(), this);
    }
}

// The thumb

void CPDTEScroll::setThumbFraction(float fraction)
{
    thumbFraction_ = std::clamp(fraction, 0.f, 1.f);
}

void CPDTEScroll::setThumbItem(std::int32_t topItem)
{
    // With 10 items and 4 visible rows the furthest top item is 6, so item 3 gives 0.5. When
    // everything fits it is 0, and the lower bound of 1 avoids a division by zero.
    const auto furthest = static_cast<float>(metrics_.getMaxTopItem());
    setThumbFraction(static_cast<float>(topItem) / std::max(furthest, 1.f));
}

float CPDTEScroll::getPartialItemOffset() const
{
    const float position = thumbFraction_ * static_cast<float>(metrics_.getMaxTopItem());
    const float offset = position - std::floor(position);
    // Rounding can leave a position a hair beside a whole item; that counts as standing on it.
    return offset < 0.001f || offset > 0.999f ? 0 : offset;
}

// Parts, from the top of the list downwards whatever its rotation

CPDTEScroll::Parts CPDTEScroll::getParts() const
{
    const FixedRect& bar = metrics_.getScrollBarRect();
    const Fixed length = heightOf(bar);
    const Fixed arrow = std::min(widthOf(bar), length / 2);
    const Fixed track = length - 2 * arrow;
    const auto shown = static_cast<double>(metrics_.getVisibleRows())
        / std::max<double>(metrics_.getItemCount(), 1);
    // 5 visible of 20 items give a quarter of the track. The smallest size keeps the thumb usable
    // in long lists, but the track is the outer limit, so in a very short bar the thumb never
    // overlaps the arrows.
    const Fixed thumb = std::min(
        track, std::max(static_cast<Fixed>(track * std::min(shown, 1.0)), smallestThumb));

    Parts parts{bar, bar, bar};
    parts.startArrow.bottom = bar.top - arrow;
    parts.endArrow.top = bar.bottom + arrow;
    // Heights grow upwards, so the fraction is taken off the top: at 0 the thumb touches the start
    // arrow, at 1 the end arrow.
    parts.thumb.top = parts.startArrow.bottom
        - static_cast<Fixed>(static_cast<double>(track - thumb) * thumbFraction_);
    parts.thumb.bottom = parts.thumb.top - thumb;
    return parts;
}

// The pointer

bool CPDTEScroll::isInBar(std::int32_t x, std::int32_t y) const
{
    return isVisible()
        && PointInIntRect(x, y, metrics_.localRectToDevice(metrics_.getScrollBarRect()));
}

bool CPDTEScroll::adjustCursor(PageView pageView, std::int32_t x, std::int32_t y)
{
    const CurrentPage current{pageView_, page_};
    if (pageView != pageView_ || !isInBar(x, y))
        return false;
    PeluView.setCursor(PeluView.getStandardCursor(0));
    return true;
}

bool CPDTEScroll::click(PageView pageView, std::int32_t x, std::int32_t y)
{
    // Declared for the whole function, because the loops below go on converting pointer positions
    // and the metrics need the bar's page to be current for that.
    const CurrentPage current{pageView_, page_};
    if (pageView != pageView_ || !isInBar(x, y))
        return false;
    const Fixed height = metrics_.devicePointToLocal({x, y}).y;
    const Parts parts = getParts();
    if (height > parts.startArrow.bottom)
        repeatWhileHeld(parts.startArrow, &CPDTEScroll::lineUp);
    else if (height < parts.endArrow.top)
        repeatWhileHeld(parts.endArrow, &CPDTEScroll::lineDown);
    else if (height > parts.thumb.top)
        pageUp();
    else if (height < parts.thumb.bottom)
        pageDown();
    else
        dragThumb(height);
    return true;
}

void CPDTEScroll::repeatWhileHeld(const FixedRect& arrow, void (CPDTEScroll::*step)())
{
    constexpr std::chrono::milliseconds interval{1000 / 6};
    (this->*step)();
    // The first step is already done, so a short click moves one line. Off the arrow the steps
    // pause, and they resume when the pointer returns.
    while (PeluView.isMouseButtonDown()) {
        std::this_thread::sleep_for(interval);
        const DevicePoint pointer = PeluView.getMousePosition(pageView_);
        if (PointInIntRect(pointer.x, pointer.y, metrics_.localRectToDevice(arrow)))
            (this->*step)();
    }
}

// The thumb follows the pointer and settles on an item in the end.
void CPDTEScroll::dragThumb(Fixed height)
{
    while (PeluView.isMouseButtonDown()) {
        const Parts parts = getParts();
        const Fixed range = parts.startArrow.bottom - parts.endArrow.top - heightOf(parts.thumb);
        const Fixed now = metrics_.devicePointToLocal(PeluView.getMousePosition(pageView_)).y;
        // Positive when the pointer went down. If the thumb has 75 to travel, moving down by 15
        // adds 0.2 to the fraction.
        const Fixed moved = std::exchange(height, now) - now;
        if (moved != 0 && range > 0)
            scrollToFraction(
                thumbFraction_ + static_cast<float>(moved) / static_cast<float>(range));
    }
    const float position = thumbFraction_ * static_cast<float>(metrics_.getMaxTopItem());
    const float whole = std::floor(position);
    // The comparison adds 0 or 1: position 2.6 settles on item 2, position 2.8 on item 3.
    scrollToItem(static_cast<std::int32_t>(whole) + (position - whole > 0.7f));
}

}
