#include "forms/pageview/page_view_watcher.h"

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::int32_t destroyed = 1;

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
            watched_, destroyed, hostCallback<forget>(), &watched_);
}

PageViewDestroyWatcher::~PageViewDestroyWatcher()
{
    if (watched_)
        PeluViewUserInterface.removePageViewDestroyCallback(
            watched_, destroyed, hostCallback<forget>(), &watched_);
}
