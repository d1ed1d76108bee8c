#pragma once

#include "forms/host/dialogkit/views/view_tables.h"
#include "forms/host/tables/host_callback.h"

// Holds a view of the host without owning it, and lets go when the host destroys it. Without a view
// every operation does nothing and answers 0. The files in pellumo/api/entries/ say what each does.
// Procedures are given as they are: what they throw reaches the host as a host error.
class CAVBaseView {
protected:
    template <class Entry, class... Arguments> auto call(Entry entry, Arguments... arguments) const
    {
        using Result = decltype(entry(view_, arguments...));
        return view_ ? entry(view_, arguments...) : Result();
    }

public:
    explicit CAVBaseView(HostView view = nullptr) { setView(view); }
    CAVBaseView(const CAVBaseView& other) { setView(other.view_); }
    CAVBaseView& operator=(const CAVBaseView& other);
    virtual ~CAVBaseView() { setView(nullptr); }

    HostView view() const { return view_; }
    void setView(HostView view);
    void release(); // destroys the view

    void invalidate(bool now = false) { call(viewProcs().invalidate, now); }
    DeviceRect getBounds() const { return call(viewProcs().getBounds); }
    void setBounds(const DeviceRect& bounds) { call(viewProcs().setBounds, bounds); }
    DevicePoint preferredSize() const;
    void setVisible(bool visible) { call(viewProcs().setVisible, visible); }
    bool isVisible() const { return call(viewProcs().isVisible); }
    void setEnabled(bool enabled) { call(viewProcs().setEnabled, enabled); }
    bool isEnabled() const { return call(viewProcs().isEnabled); }
    bool hasFocus() const { return call(viewProcs().hasFocus); }
    void takeFocus(std::int32_t reason = 0);
    virtual void layOut() { call(viewProcs().layOut); }
    virtual void setText(HostText text) { call(viewProcs().setText, text); }

private:
    static void viewDestroyed(std::int32_t kind, HostView view, void* wrapper);

    HostView view_ = nullptr;
};

// An owner's procedure and data that a wrapper keeps, so that the data may change at any time. The
// view calls it until either goes; a copy of the wrapper doesn't get it.
template <class Result, class... Values> class ViewRelay {
public:
    using Proc = Result (*)(HostView, Values..., void*);

    ViewRelay() = default;
    ViewRelay(const ViewRelay&) { }
    ViewRelay& operator=(const ViewRelay&) { return *this; }
    ~ViewRelay() { disconnect(); }

    // Without a view the procedure is only stored.
    template <class SetProc, class SetData>
    void connect(HostView view, Proc newProc, SetProc setProc, SetData setData)
    {
        disconnect();
        proc = newProc;
        if (!view || !proc)
            return;
        caller_.setView(view);
        withdraw_ = [](HostView from) { SetProc{}(from, nullptr); };
        setProc(view, hostCallback<relay>());
        setData(view, this);
    }

    Proc proc = nullptr;
    void* data = nullptr;

private:
    static Result relay(HostView view, Values... values, void* self)
    {
        const auto& stored = *static_cast<ViewRelay*>(self);
        return stored.proc(view, values..., stored.data);
    }

    void disconnect()
    {
        if (caller_.view())
            withdraw_(caller_.view());
        caller_.setView(nullptr);
    }

    CAVBaseView caller_;
    void (*withdraw_)(HostView) = nullptr;
};
