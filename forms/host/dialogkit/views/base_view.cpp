/*
 * Keeps a wrapper's view and its destruction observer in step. Changes of view go through setView,
 * which takes the observer off the old view before it puts one on the new.
 */
#include "forms/host/dialogkit/views/base_view.h"

#include "forms/host/tables/host_callback.h"

CAVBaseView& CAVBaseView::operator=(const CAVBaseView& other)
{
    if (this != &other)
        setView(other.view_);
    return *this;
}

void CAVBaseView::setView(HostView view)
{
    const auto observer = hostCallback<viewDestroyed>();
    if (view_)
        PeluViewUserInterface.removeViewObserver(view_, viewGoing, observer, this);
    view_ = view;
    if (view_)
        PeluViewUserInterface.addViewObserver(view_, viewGoing, observer, this);
}

void CAVBaseView::viewDestroyed(std::int32_t, HostView view, void* wrapper)
{
    if (auto* holder = static_cast<CAVBaseView*>(wrapper); holder && holder->view_ == view)
        holder->setView(nullptr);
}

void CAVBaseView::release()
{
    // Letting go first takes the observer away, so the destruction doesn't call back into this
    // wrapper.
    const HostView view = view_;
    setView(nullptr);
    if (view)
        PeluViewUserInterface.destroyView(view);
}

DevicePoint CAVBaseView::preferredSize() const
{
    DevicePoint size;
    call(viewProcs().getPreferredSize, &size.x, &size.y);
    return size;
}

void CAVBaseView::takeFocus(std::int32_t reason)
{
    // Not made through call, which would pass the view as the first argument.
    if (view_)
        viewProcs().takeFocus(reason, view_);
}
