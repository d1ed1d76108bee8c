/*
 * Runs a window of views as a dialog. show has build prepare the views, hooks the handlers and
 * makes the window visible, and runModal adds the modal loop around that. Events come back through
 * controlProc and windowProc, which turn them into onOK, endModal or handleEvent. endModal stops
 * the loop and stores the answer that runModal returns.
 */
#include "forms/host/dialogkit/views/dialog_view.h"

#include "forms/host/tables/host_callback.h"

void CAVDialogView::setWindow(Window window)
{
    closeWindow();
    window_ = window;
}

void CAVDialogView::closeWindow()
{
    // The observers go first, so destroying the window here doesn't come back through windowProc.
    unhook();
    if (window_)
        PeluView.destroyWindow(std::exchange(window_, nullptr));
}

void CAVDialogView::unhook()
{
    // Clearing the flag here makes a second call do nothing.
    if (!window_ || !std::exchange(hooked_, false))
        return;
    PeluViewUserInterface.removeViewEventHandler(PeluViewUserInterface.getWindowRootView(window_),
        viewUsed, hostCallback<controlProc>(), this);
    for (const WindowEventKind kind : {windowGoing, windowCloseAsked})
        PeluViewUserInterface.removeWindowObserver(window_, kind, hostCallback<windowProc>(), this);
}

std::int32_t CAVDialogView::runModal(ViewDoc document, void* data)
{
    result_ = cancelItemId; // when the window goes without an answer
    show(document, data);
    // There may be no window after build, and then the answer stays Cancel.
    if (window_) {
        PeluView.centerWindow(window_);
        PeluView.runModalWindow(window_);
    }
    return result_;
}

void CAVDialogView::show(ViewDoc document, void* data)
{
    build(document, data);
    if (!window_)
        return;
    unhook(); // the root may be a new one
    hooked_ = true;
    PeluViewUserInterface.addViewEventHandler(PeluViewUserInterface.getWindowRootView(window_),
        viewUsed, hostCallback<controlProc>(), this);
    for (const WindowEventKind kind : {windowGoing, windowCloseAsked})
        PeluViewUserInterface.addWindowObserver(window_, kind, hostCallback<windowProc>(), this);
    PeluView.showWindow(window_);
    if (PeluView.isWindowFloating(window_))
        PeluViewUserInterface.keepWindowInFront(window_);
}

// A false answer keeps the dialog open, because controlProc then doesn't call endModal.
bool CAVDialogView::onOK()
{
    const bool valid = validate();
    if (valid)
        apply();
    return valid;
}

HostView CAVDialogView::findView(ItemId id) const
{
    return PeluViewUserInterface.findViewById(PeluViewUserInterface.getWindowRootView(window_), id);
}

void CAVDialogView::endModal(std::int32_t result)
{
    onEndModal(result);
    // Tested after onEndModal, which may have closed the window.
    if (window_) {
        PeluView.hideWindow(window_);
        PeluView.stopModalWindow(window_);
    }
    result_ = result;
}

void CAVDialogView::controlProc(std::int32_t kind, HostView view, void* self)
{
    auto& dialog = *static_cast<CAVDialogView*>(self);
    // Events of another kind count as id 0 and so go to handleEvent.
    switch (kind == viewUsed ? PeluViewUserInterface.getViewId(view) : 0) {
    case helpItemId:
        return;
    case cancelItemId:
        return dialog.endModal(cancelItemId);
    case okItemId:
        if (dialog.onOK())
            dialog.endModal(okItemId);
        return;
    default:
        return dialog.handleEvent(kind, view);
    }
}

void CAVDialogView::windowProc(std::int32_t kind, Window, void* self)
{
    auto& dialog = *static_cast<CAVDialogView*>(self);
    if (kind == windowCloseAsked) {
        dialog.endModal(cancelItemId);
    } else if (kind == windowGoing) {
        // unhook needs window_, so the handle is cleared only afterwards. Once it is null,
        // closeWindow won't destroy the window a second time.
        dialog.unhook();
        dialog.window_ = nullptr;
    }
}
