/*
 * Shows a calendar in a container over the page view and reports the day that is picked. The
 * host's views are made at the first `show` and used again after that; hiding only makes the
 * container invisible. A day is picked by the calendar's own notification or by Tab once keys have
 * moved the day, and both ways end in `picked_`, which gets no date: `getDay` tells it.
 */
#include "forms/document/xfa_form/mirror/floating_calendar.h"

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/keys.h"

#include <algorithm>
#include <cstdio>

namespace {

// Centred under the widget, or above it where there is more room.
DeviceRect placeAt(const DeviceRect& widget, const DeviceRect& shown, const DevicePoint& size)
{
    const std::int32_t middle = widget.left + (widget.right - widget.left) / 2;
    // The left edge is applied last, so it wins where the calendar is wider than the page. In a
    // page from 0 to 600, a calendar of 200 around middle 580 would begin at 480 and is moved to
    // 400.
    const std::int32_t left
        = std::max(std::min(middle - size.x / 2, shown.right - size.x), shown.left);
    const bool fitsBelow = widget.bottom + size.y <= shown.bottom;
    // Where it fits neither below nor above, it goes below. With a widget from 680 to 700, a page
    // that ends at 800 and a height of 150, 850 is too low, so the top is 530.
    const std::int32_t top
        = fitsBelow || widget.top - size.y < shown.top ? widget.bottom : widget.top - size.y;
    return {left, top, left + size.x, top + size.y};
}

HostTimeRec hostDate(const LcDate& day)
{
    return {.year = static_cast<std::int16_t>(day.getYear()),
        .month = static_cast<std::int16_t>(day.getMonth()),
        .day = static_cast<std::int16_t>(day.getDay())};
}

}

FloatingCalendar::~FloatingCalendar()
{
    // Nothing that is thrown while the host releases the views may leave a destructor.
    tryHost([&] { container_.release(); });
}

void FloatingCalendar::show(const DeviceRect& widget, const LcDate& day)
{
    if (!container_.view()) {
        container_.setView(CAVTableContainerView::create(
            PeluViewUserInterface.getPageViewRootView(pageView_), nullptr, 0));
        days_.setView(CAVDateTimeView::create(container_.view(), 0));
        // The host keeps `this` for its notifications, so the object must stay where it is.
        days_.setNotifyProc(onNotify, this);
    }
    days_.setDate(hostDate(day));
    // Tab right after showing must not pick a day that nobody has chosen.
    hasMoved_ = false;
    container_.setBounds(placeAt(widget, PeluView.getAperture(pageView_), days_.preferredSize()));
    container_.setVisible(true);
}

void FloatingCalendar::moveTo(const LcDate& day)
{
    const xqString before = getDay();
    days_.setDate(hostDate(day));
    // Moving to the same day doesn't count, and an earlier move isn't forgotten.
    hasMoved_ |= getDay() != before;
}

bool FloatingCalendar::keyDown(std::uint16_t key, std::int16_t modifiers)
{
    const bool isForField = key > spaceKey || key == tabKey || key == backspaceKey;
    // Scripts that hear of a picked day may end the calendar.
    if (key == tabKey && hasMoved_) {
        // The copy keeps the function alive while it runs, even if it destroys this object. No
        // member may be used after the call; the result below needs only a local.
        const std::function picked = picked_;
        picked();
    } else if (isForField || key == escapeKey) {
        hide();
    } else {
        hasMoved_ |= key == leftKey || key == rightKey || key == upKey || key == downKey
            || key == pageUpKey || key == pageDownKey;
        days_.keyDown(key, modifiers);
    }
    return !isForField;
}

void FloatingCalendar::onNotify(std::int16_t code, void* calendar)
{
    constexpr std::int16_t datePicked = 2;
    // The temporary copy lives until the call returns, for the same reason as in `keyDown`.
    if (code == datePicked)
        std::function(static_cast<FloatingCalendar*>(calendar)->picked_)();
}

xqString FloatingCalendar::getDay() const
{
    const HostTimeRec date = days_.getDate();
    char day[32];
    std::snprintf(day, sizeof day, "%04d-%02d-%02d", date.year, date.month, date.day);
    return xqString(day);
}
