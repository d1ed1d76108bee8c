/*
 * Wraps host views that hold other views. The methods forward to the host's procedure tables
 * through call, which puts the view in front of the arguments and does nothing without one. The
 * static create functions work without a wrapper and return a bare handle, which is then given to
 * a constructor or to setView. Since the wrappers don't own their views, dropping a handle or a
 * wrapper doesn't destroy the view.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

// Holds the layout settings that the table and flip containers below share. Arguments pass through
// call by value, so the margins are copied on their way to the host.
class CAVContainerView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    void setMargins(const DeviceRect& margins) { call(containerProcs().setMargins, margins); }
    void setRowSpacing(std::int32_t spacing) { call(containerProcs().setRowSpacing, spacing); }
    void setColumnSpacing(std::int32_t spacing)
    {
        call(containerProcs().setColumnSpacing, spacing);
    }
    void setLeastTopMargin(std::int32_t margin)
    {
        call(containerProcs().setLeastTopMargin, margin);
    }
    void setLeastSideMargins(std::int32_t margin)
    {
        call(containerProcs().setLeastSideMargins, margin);
    }
    void setFrozen(bool frozen) { call(containerProcs().setFrozen, frozen); }
    void setCentred(bool centred) { call(containerProcs().setCentred, centred); }
    void setFilled(bool filled) { call(containerProcs().setFilled, filled); }
    void setBackground(const HostColor* color) { call(containerProcs().setBackground, color); }
};

// One row, until it is given a number of columns.
class CAVTableContainerView : public CAVContainerView {
public:
    using CAVContainerView::CAVContainerView;

    static HostView createInBand(HostView parent, const DeviceRect* bounds, ItemId id)
    {
        return tableContainerProcs().createInBand(parent, bounds, id);
    }
    // Takes a window where the other two take a parent view and bounds.
    static HostView createRoot(Window window, ItemId id)
    {
        return tableContainerProcs().createRoot(window, id);
    }
    static HostView create(HostView parent, const DeviceRect* bounds, ItemId id)
    {
        return tableContainerProcs().create(parent, bounds, id);
    }

    void setColumnCount(std::int32_t count) { call(tableContainerProcs().setColumnCount, count); }
};

class CAVScrollView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, ItemId id) { return scrollProcs().create(parent, id); }

    void setScrollsSideways(bool horizontal) { call(scrollProcs().setScrollsSideways, horizontal); }
    void setScrollsUpAndDown(bool vertical) { call(scrollProcs().setScrollsUpAndDown, vertical); }
    // Only the scroll view is tested by call. The handle in shown is passed on as it is, even when
    // it is null.
    void bringIntoSight(const CAVBaseView& shown)
    {
        call(scrollProcs().bringIntoSight, shown.view());
    }
};

// Shows one of its children at a time.
class CAVFlipContainerView : public CAVContainerView {
public:
    using CAVContainerView::CAVContainerView;

    static HostView create(HostView parent, ItemId id)
    {
        return flipContainerProcs().create(parent, id);
    }

    void showChild(std::int32_t index) { call(flipContainerProcs().showChild, index); }
};

// A coloured band that holds other views.
class CAVNotifyView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, const HostColor* color, ItemId id)
    {
        return notifyProcs().create(parent, color, id);
    }

    // Only the handle is passed on, so the content's wrapper may go before the view does.
    void setContent(const CAVBaseView& content) { call(notifyProcs().setContent, content.view()); }
    void setOpacity(float opacity) { call(notifyProcs().setOpacity, opacity); }
    // Without a view the procedure is not kept for later, so the view has to be set first. The
    // client data is passed as a bare pointer and must live as long as the procedure can be called
    // with it.
    void setClickProc(ViewPointProc proc, void* clientData)
    {
        call(notifyProcs().setClickProc, makeCallback(proc), clientData);
    }
};
