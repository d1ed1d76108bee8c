#pragma once

#include "forms/engine/locale/lc_date.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/date_view.h"

#include <functional>

// A calendar that floats over a page view, beside a field. The host has one from the first time on
// that it is shown.
class FloatingCalendar {
public:
    FloatingCalendar(PageView pageView, std::function<void()> picked)
        : pageView_(pageView)
        , picked_(std::move(picked))
    {
    }
    ~FloatingCalendar();
    FloatingCalendar(const FloatingCalendar&) = delete;

    void show(const DeviceRect& widget, const LcDate& day);
    void moveTo(const LcDate& day); // as keys do
    // The calendar itself stays visible inside its hidden container.
    bool isShown() const { return container_.isVisible(); }
    void hide() { container_.setVisible(false); }
    // Escape hides it. So do letters, Tab and the like: false, and they are for the field. Tab
    // picks the day first that keys have reached.
    bool keyDown(std::uint16_t key, std::int16_t modifiers);
    xqString getDay() const; // that was picked: "2031-01-05"

private:
    static void onNotify(std::int16_t code, void* calendar);

    PageView pageView_;
    std::function<void()> picked_; // may end the calendar
    CAVTableContainerView container_;
    CAVDateTimeView days_;
    bool hasMoved_ = false; // since it was shown
};
