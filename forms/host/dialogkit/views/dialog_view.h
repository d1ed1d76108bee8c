#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"

// Runs a window of views as a dialog or a palette. The views with the ids 1 and 2 are its OK and
// Cancel. It owns the window, unless the host destroys that first.
class CAVDialogView {
public:
    explicit CAVDialogView(Window window = nullptr)
        : window_(window)
    {
    }
    virtual ~CAVDialogView() { closeWindow(); }
    CAVDialogView(const CAVDialogView&) = delete;
    CAVDialogView& operator=(const CAVDialogView&) = delete;

    Window window() const { return window_; }
    void setWindow(Window window);
    void closeWindow();
    void unhook();

    // The arguments are for `build`. The answer is what endModal got.
    virtual std::int32_t runModal(ViewDoc document, void* data);
    virtual void show(ViewDoc document, void* data);
    virtual void cancel() { endModal(cancelItemId); }
    virtual void build(ViewDoc document, void* data) = 0; // before every showing
    virtual void onEndModal(std::int32_t result) = 0; // before the window is hidden
    virtual void handleEvent(std::int32_t /*kind*/, HostView) { }
    virtual bool onOK();
    virtual bool validate() { return true; }
    virtual void apply() { }
    virtual HostView findView(ItemId id) const; // null when there is none
    virtual void endModal(std::int32_t result); // the window stays for another run

private:
    static void controlProc(std::int32_t kind, HostView view, void* self);
    static void windowProc(std::int32_t kind, Window, void* self);

    bool hooked_ = false;
    Window window_;
    std::int32_t result_ = 0;
};
