/*
 * Wraps the host's calendar view, passing dates, keys and a change procedure on to its table.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

// A calendar. It doesn't show itself: the view that holds it comes and goes.
class CAVDateTimeView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id)
    {
        constexpr std::int32_t calendar = 2;
        return dateTimeProcs().create(parent, calendar, id);
    }

    // call takes its arguments by value, and std::cref lets the date through as a reference.
    void setDate(const HostTimeRec& date) { call(dateTimeProcs().setDate, std::cref(date)); }
    HostTimeRec getDate() const
    {
        HostTimeRec date;
        // Without a view nothing is filled in, and the date is returned as it was constructed.
        call(dateTimeProcs().getDate, &date);
        return date;
    }
    void setNotifyProc(DateTimeNotifyProc proc, void* clientData)
    {
        call(dateTimeProcs().setNotifyProc, makeCallback(proc), clientData);
    }
    void keyDown(std::int32_t key, std::int32_t modifiers)
    {
        call(dateTimeProcs().keyDown, key, modifiers);
    }
};
