/*
 * Wraps the host's static texts, icons and gaps, with a bare type for progress bars. Texts and
 * icons share one template that keeps a relay for each of three pointer events, and each subclass
 * adds its own create and setters. The relays live in the wrapper, so a text or icon object with
 * procedures has to stay in place for as long as its view can send events. A gap has no relays and
 * can be set up through a temporary wrapper.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

// What texts and icons share: they tell of a click, and of the pointer's coming and going. A
// procedure that is set before the view is never called.
template <auto procs> class PointedAtView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    // The template argument is the function that returns the routine table, so a table used here
    // must offer a setter pair for click, enter and leave. It is called at each use and not when
    // the class is set up.
    void setClickProc(ViewProc proc)
    {
        click_.connect(view(), proc, procs().setClickProc, procs().setClickData);
    }
    // Changes the relay alone, without a host call. CNotificationPanel sets the procedure first
    // and the data after it.
    void setClickData(void* data) { click_.data = data; }
    ViewProc getClickProc() const { return click_.proc; }
    void* getClickData() const { return click_.data; }
    void setEnterProc(ViewProc proc)
    {
        entered_.connect(view(), proc, procs().setEnterProc, procs().setEnterData);
    }
    void setEnterData(void* data) { entered_.data = data; }
    ViewProc getEnterProc() const { return entered_.proc; }
    void* getEnterData() const { return entered_.data; }
    void setLeaveProc(ViewProc proc)
    {
        left_.connect(view(), proc, procs().setLeaveProc, procs().setLeaveData);
    }
    void setLeaveData(void* data) { left_.data = data; }
    ViewProc getLeaveProc() const { return left_.proc; }
    void* getLeaveData() const { return left_.data; }

private:
    ViewRelay<void> click_;
    ViewRelay<void> entered_;
    ViewRelay<void> left_;
};

class CAVStaticTextView : public PointedAtView<staticTextProcs> {
public:
    using PointedAtView::PointedAtView;

    static HostView create(HostView parent, ItemId id)
    {
        return staticTextProcs().create(parent, id);
    }

    void setText(HostText text) override { call(staticTextProcs().setText, text); }
    void setFont(UIFont font) { call(staticTextProcs().setFont, font); }
    void setTextColor(const HostColor& color) { call(staticTextProcs().setTextColor, color); }
};

class CAVStaticIconView : public PointedAtView<staticIconProcs> {
public:
    using PointedAtView::PointedAtView;

    static HostView create(HostView parent, ItemId id)
    {
        return staticIconProcs().create(parent, id);
    }

    void setIcon(HostImage icon) { call(staticIconProcs().setIcon, icon); }
};

class CAVGapView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    static HostView createSized(
        HostView parent, std::int32_t height, std::int32_t least, std::int32_t most, ItemId id)
    {
        // The wrapper ends with this function but its handle is returned, so the caller has to
        // keep the handle. Only heights are set: createSized(parent, 10, 4, 20, id) asks for 10,
        // with 4 and 20 as the limits.
        CAVGapView gap{create(parent, id)};
        gap.setHeight(height);
        gap.setLeastHeight(least);
        gap.setMostHeight(most);
        return gap.view();
    }
    static HostView create(HostView parent, ItemId id) { return gapProcs().create(parent, id); }

    void setWidth(std::int32_t width) { call(gapProcs().setWidth, width); }
    void setLeastWidth(std::int32_t width) { call(gapProcs().setLeastWidth, width); }
    void setMostWidth(std::int32_t width) { call(gapProcs().setMostWidth, width); }
    void setHeight(std::int32_t height) { call(gapProcs().setHeight, height); }
    void setLeastHeight(std::int32_t height) { call(gapProcs().setLeastHeight, height); }
    void setMostHeight(std::int32_t height) { call(gapProcs().setMostHeight, height); }
};

// Adds nothing to the base view, not even a create, so it serves to give such a handle its own
// type.
class CAVProgressBarView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;
};
