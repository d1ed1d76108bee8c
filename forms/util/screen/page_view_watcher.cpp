/*
 * Registers the address of the caller's variable with the host, whose callback writes null there.
 */
#include "forms/util/screen/page_view_watcher.h"

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

void forget(PageView, void* watched)
{
    *static_cast<PageView*>(watched) = nullptr;
}

}

PageViewDestroyWatcher::PageViewDestroyWatcher(PageView& watched)
    : watched_(watched)
{
    if (watched_)
        PeluViewUserInterface.addPageViewDestroyCallback(
            watched_, pageViewGoing, hostCallback<forget>(), &watched_);
}

// The variable must outlive the watcher and not be pointed at another page view meanwhile. Once
// null, it has no page view left to unregister from.
PageViewDestroyWatcher::~PageViewDestroyWatcher()
{
    if (watched_)
        PeluViewUserInterface.removePageViewDestroyCallback(
            watched_, pageViewGoing, hostCallback<forget>(), &watched_);
}
