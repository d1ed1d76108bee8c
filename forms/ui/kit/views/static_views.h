/*
 * Typed wrappers for texts, icons, gaps and progress bars. Texts and icons share a template whose
 * argument is the function that yields their host table, so one body serves both kinds. Each of
 * its three events has a relay that holds a procedure with its data: setting the procedure
 * connects the relay to the view, while setting the data changes the relay alone.
 */
#pragma once

#include "forms/ui/kit/views/base_view.h"

// What texts and icons share: they tell of a click, and of the pointer's coming and going. A
// procedure that is set before the view is never called.
template <auto procs> class PointedAtView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    void setClickProc(ViewProc proc)
    {
        click_.connect(view(), proc, procs().setClickProc, procs().setClickData);
    }
    // No call to the host is made here; the getters likewise answer from the relay.
    void setClickData(void* data) { click_.data = data; }
    ViewProc getClickProc() const { return click_.proc; }
    void* getClickData() const { return click_.data; }
    void setProc2(ViewProc proc)
    {
        entered_.connect(view(), proc, procs().setProc2, procs().setProcData2);
    }
    void setProcData2(void* data) { entered_.data = data; }
    ViewProc getProc2() const { return entered_.proc; }
    void* getProcData2() const { return entered_.data; }
    void setProc3(ViewProc proc)
    {
        left_.connect(view(), proc, procs().setProc3, procs().setProcData3);
    }
    void setProcData3(void* data) { left_.data = data; }
    ViewProc getProc3() const { return left_.proc; }
    void* getProcData3() const { return left_.data; }

private:
    // One relay for each event, so that setting one event's procedure or data leaves the other two
    // alone.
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

    // Overrides a virtual method of the base, so a text set through a reference to the base
    // arrives here too.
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

    // Sizes the height only: with 10, 5 and 20, gapProc6 gets 10, gapProc7 gets 5 and gapProc8
    // gets 20. The three numbers are not compared with each other.
    static HostView createSized(
        HostView parent, std::int32_t height, std::int32_t least, std::int32_t most, ItemId id)
    {
        // The wrapper is a local means to reach the setters; the handle that is returned outlives
        // it.
        CAVGapView gap{create(parent, id)};
        gap.gapProc6(height);
        gap.gapProc7(least);
        gap.gapProc8(most);
        return gap.view();
    }
    static HostView create(HostView parent, ItemId id) { return gapProcs().create(parent, id); }

    void gapProc1(std::int32_t width) { call(gapProcs().gapProc1, width); }
    void gapProc2(std::int32_t width) { call(gapProcs().gapProc2, width); }
    void gapProc3(std::int32_t width) { call(gapProcs().gapProc3, width); }
    void gapProc6(std::int32_t height) { call(gapProcs().gapProc6, height); }
    void gapProc7(std::int32_t height) { call(gapProcs().gapProc7, height); }
    void gapProc8(std::int32_t height) { call(gapProcs().gapProc8, height); }
};

class CAVProgressBarView : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;
};
