/*
 * Passes the host's clicks, cursor moves, drawing and page view changes on to the virtual methods
 * of a control, and converts between page and device coordinates. attach registers the procedures
 * with the control's address as their data, and the destructor takes them back. Pointer and
 * drawing hooks run through onPage, which sorts out foreign documents and pages before it turns to
 * the control's page. Hooks and conversions may nest, since the page contexts of one control share
 * a counter.
 */
#include "forms/fields/textedit/control/page_view_mgr.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"

// What the host calls, for every page view of every document.
struct AVPageViewMgr::Hooks {
    // The data is the this pointer from attach, which has the type AVPageViewMgr*, so the cast
    // back holds for derived controls too.
    static AVPageViewMgr& of(void* manager) { return *static_cast<AVPageViewMgr*>(manager); }

    template <class Hook> static bool onPage(PageView pageView, void* data, Hook hook)
    {
        AVPageViewMgr& manager = of(data);
        // This has to come before the PageContext, which would otherwise turn the page of a view
        // that shows something else.
        if (PeluView.getPageViewDoc(pageView) != manager.view_
            || !PeluView.isPageShown(pageView, manager.page_))
            return false;
        const PageContext page{manager, pageView};
        bool handled = false;
        // The hook may destroy the control. After it nothing reads manager: the result is a local
        // variable, and the context holds its own share of the counter.
        tryHost([&] { handled = hook(manager); });
        return handled;
    }

    static bool contains(AVPageViewMgr& manager, PageView pageView, std::int32_t x, std::int32_t y)
    {
        // Needs the page context of onPage. The rectangle is kept in page space and converted anew
        // for each event, so it follows zoom and scrolling.
        return PointInIntRect(x, y, PeluView.pageRectToDevice(pageView, manager.rect_));
    }

    // The method is a template argument because the host takes a plain function. The call through
    // the member pointer is still virtual and reaches the override.
    template <auto hook>
    static bool press(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount, void* data)
    {
        return onPage(pageView, data, [&](AVPageViewMgr& manager) {
            return contains(manager, pageView, x, y)
                && (manager.*hook)(pageView, x, y, modifiers, clickCount);
        });
    }

    static bool cursor(PageView pageView, std::int32_t x, std::int32_t y, void* data)
    {
        return onPage(pageView, data, [&](AVPageViewMgr& manager) {
            return contains(manager, pageView, x, y) && manager.adjustCursor(pageView, x, y);
        });
    }

    static void drawing(PageView pageView, const DeviceRect* update, void* data)
    {
        // Drawing isn't held to the control's rectangle; draw gets the host's update area and has
        // to compare for itself. The true is there for onPage and goes unused.
        onPage(pageView, data, [&](AVPageViewMgr& manager) {
            manager.draw(pageView, *update);
            return true;
        });
    }

    static void changed(PageView pageView, std::int32_t changes, void* data)
    {
        // Only the document is compared, so the control also hears of changes while its page is
        // out of view.
        if (PeluView.getPageViewDoc(pageView) == of(data).view_)
            of(data).pageViewChanged(pageView, static_cast<std::int16_t>(changes));
    }

    // Registering and unregistering both go through these, so that they name the same procedure.
    static auto changeProc() { return hostCallback<changed>(); }
    static auto clickProc() { return hostCallback<press<&AVPageViewMgr::click>>(); }
    static auto contextClickProc() { return hostCallback<press<&AVPageViewMgr::contextClick>>(); }
};

AVPageViewMgr::~AVPageViewMgr()
{
    if (!isRegistered_)
        return;
    // The host holds a bare pointer to this object, so the procedures must go before it does.
    PeluView.unregisterClickProc(Hooks::clickProc(), this);
    PeluView.unregisterPageViewContextClick(Hooks::contextClickProc(), this);
    PeluView.unregisterCursorProc(hostCallback<Hooks::cursor>(), this);
    PeluView.unregisterDrawProcWithData(hostCallback<Hooks::drawing>(), this);
    PeluView.unregisterNotification(
        HostNotification::didChangePageView, extensionID, Hooks::changeProc(), this);
}

void AVPageViewMgr::attach(ViewDoc view, std::int32_t page, const FixedRect& rect)
{
    view_ = view;
    page_ = page;
    rect_ = rect;
    // A second call just moves the control: the hooks read the three fields above at each event,
    // and registering again would deliver events twice.
    if (std::exchange(isRegistered_, true))
        return;
    PeluView.registerClickProc(Hooks::clickProc(), this);
    PeluView.registerPageViewContextClick(Hooks::contextClickProc(), this);
    PeluView.registerCursorProc(hostCallback<Hooks::cursor>(), this);
    PeluView.registerDrawProc(hostCallback<Hooks::drawing>(), this);
    PeluView.registerNotification(
        HostNotification::didChangePageView, extensionID, Hooks::changeProc(), this);
}

AVPageViewMgr::PageContext::PageContext(AVPageViewMgr& manager, PageView pageView)
    : depth_(manager.depth_)
    , pageView_(pageView)
    , page_(manager.page_)
{
    // With an outer and an inner context the count goes 0, 1, 2. Only the step from 0 turns the
    // page and fills savedPage_; the inner context leaves its own at 0 and never uses it.
    if ((*depth_)++ == 0)
        savedPage_ = PeluView.setPageViewPageNum(pageView, page_);
}

// A page that somebody has turned to meanwhile stays.
AVPageViewMgr::PageContext::~PageContext()
{
    // The count goes down whatever page is shown, as it stands first in the condition. Contexts
    // must end in the reverse order of their making, since the first one holds the page to go back
    // to.
    if (--*depth_ == 0 && PeluView.getCurrentPageNum(pageView_) == page_)
        PeluView.setPageViewPageNum(pageView_, savedPage_);
}

namespace {

// The frame of the four conversions below: the host converts for the current page, so the context
// is held around the call. Inside a hook it merely nests.
template <class Convert> auto converted(AVPageViewMgr& manager, PageView pageView, Convert convert)
{
    const AVPageViewMgr::PageContext page{manager, pageView};
    decltype(convert()) result;
    tryHost([&] { result = convert(); });
    return result;
}

// A zero origin makes the subtraction in the callers do nothing. With an aperture that starts at
// 30, a device x of 100 becomes 70.
DeviceRect originOf(PageView pageView, bool relative)
{
    return relative ? PeluView.getAperture(pageView) : DeviceRect{};
}

}

DeviceRect AVPageViewMgr::pageRectToDevice(PageView pageView, const FixedRect& rect, bool relative)
{
    return converted(*this, pageView, [&] {
        const DeviceRect origin = originOf(pageView, relative);
        return OffsetIntRect(PeluView.pageRectToDevice(pageView, rect), -origin.left, -origin.top);
    });
}

DevicePoint AVPageViewMgr::pagePointToDevice(PageView pageView, FixedPoint point, bool relative)
{
    return converted(*this, pageView, [&] {
        const DeviceRect origin = originOf(pageView, relative);
        const DevicePoint place = PeluView.pagePointToDevice(pageView, point);
        return DevicePoint{place.x - origin.left, place.y - origin.top};
    });
}

FixedRect AVPageViewMgr::deviceRectToPage(PageView pageView, const DeviceRect& rect)
{
    // There is no relative form in this direction: a caller with aperture coordinates must add the
    // origin first.
    return converted(*this, pageView, [&] { return PeluView.deviceRectToPage(pageView, rect); });
}

FixedPoint AVPageViewMgr::devicePointToPage(PageView pageView, DevicePoint point)
{
    return converted(*this, pageView, [&] { return PeluView.devicePointToPage(pageView, point); });
}
