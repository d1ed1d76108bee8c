/*
 * Typed wrappers over the host's function tables for views that hold or show other views. The
 * static functions make a view and return its bare handle, around which a wrapper is then
 * constructed. The other methods pick an entry of a table and hand it with their arguments to the
 * inherited call. The wrappers add no fields, so nothing set through them can be read back here.
 */
#pragma once

#include "forms/ui/kit/views/base_view.h"

// These setters use the table common to containers, so the table and flip containers below inherit
// them and add just the entries of their own tables.
class CAVContainerView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    void containerProc0(const DeviceRect& margins)
    {
        call(containerProcs().containerProc0, margins);
    }
    void containerProc1(std::int32_t spacing) { call(containerProcs().containerProc1, spacing); }
    void containerProc2(std::int32_t spacing) { call(containerProcs().containerProc2, spacing); }
    void containerProc3(std::int32_t margin) { call(containerProcs().containerProc3, margin); }
    void containerProc4(std::int32_t margin) { call(containerProcs().containerProc4, margin); }
    void containerProc16(bool frozen) { call(containerProcs().containerProc16, frozen); }
    void containerProc17(bool centred) { call(containerProcs().containerProc17, centred); }
    void containerProc18(bool filled) { call(containerProcs().containerProc18, filled); }
    // The pointer is passed on as it is, null included.
    void containerProc24(const HostColor* color) { call(containerProcs().containerProc24, color); }
};

// One row, until it is given a number of columns.
class CAVTableContainerView : public CAVContainerView {
public:
    using CAVContainerView::CAVContainerView;

    static HostView createByEntry7(HostView parent, const DeviceRect* bounds, ItemId id)
    {
        return tableContainerProcs().createByEntry7(parent, bounds, id);
    }
    // Starts from a window instead of a parent view, and so takes no bounds.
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

    void scrollProc0(bool horizontal) { call(scrollProcs().scrollProc0, horizontal); }
    void scrollProc1(bool vertical) { call(scrollProcs().scrollProc1, vertical); }
    // Only the handle of the other view is passed on, not its wrapper.
    void scrollProc2(const CAVBaseView& shown) { call(scrollProcs().scrollProc2, shown.view()); }
};

// Shows one of its children at a time.
class CAVFlipContainerView : public CAVContainerView {
public:
    using CAVContainerView::CAVContainerView;

    static HostView create(HostView parent, ItemId id)
    {
        return flipContainerProcs().create(parent, id);
    }

    void flipProc0(std::int32_t index) { call(flipContainerProcs().flipProc0, index); }
};

// A coloured band that holds other views.
class CAVNotifyView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView create(HostView parent, const HostColor* color, ItemId id)
    {
        return notifyProcs().create(parent, color, id);
    }

    void setContent(const CAVBaseView& content) { call(notifyProcs().setContent, content.view()); }
    void setOpacity(float opacity) { call(notifyProcs().setOpacity, opacity); }
    // Procedure and data go to the host in one call, unlike in the views that keep them in a
    // relay. The data pointer is handed over unchanged, so what it points to must last as long as
    // clicks can come.
    void setClickProc(ViewPointProc proc, void* clientData)
    {
        call(notifyProcs().setClickProc, makeCallback(proc), clientData);
    }
};
