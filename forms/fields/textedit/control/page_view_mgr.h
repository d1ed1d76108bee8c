#pragma once

#include "pellumo/api/types.h"

#include <memory>

// A control that lives in a rectangle on one page of a document on screen. It gets the events that
// concern it, with its page current; a host error ends a hook and counts as "not handled".
class AVPageViewMgr {
public:
    // Makes the control's page the current one of the page view for as long as it lives, which may
    // be longer than the control does. Only the outermost one turns the page.
    class PageContext {
    public:
        PageContext(AVPageViewMgr& manager, PageView pageView);
        ~PageContext();
        PageContext(const PageContext&) = delete;
        PageContext& operator=(const PageContext&) = delete;

    private:
        std::shared_ptr<int> depth_;
        PageView pageView_;
        std::int32_t page_;
        std::int32_t savedPage_ = 0;
    };

    AVPageViewMgr() = default;
    AVPageViewMgr(const AVPageViewMgr&) = delete;
    AVPageViewMgr& operator=(const AVPageViewMgr&) = delete;
    virtual ~AVPageViewMgr();

    void attach(ViewDoc view, std::int32_t page, const FixedRect& rect); // again to move it
    ViewDoc getViewDoc() const { return view_; }
    std::int32_t getPageNum() const { return page_; }

    // Relative ones count from the top left corner of the aperture.
    DeviceRect pageRectToDevice(PageView pageView, const FixedRect& rect, bool relative = false);
    DevicePoint pagePointToDevice(PageView pageView, FixedPoint point, bool relative = false);
    FixedRect deviceRectToPage(PageView pageView, const DeviceRect& rect);
    FixedPoint devicePointToPage(PageView pageView, DevicePoint point);

protected:
    virtual void draw(PageView, const DeviceRect& /* update */) { }
    virtual bool adjustCursor(PageView, std::int32_t /* x */, std::int32_t /* y */)
    {
        return false;
    }
    virtual bool click(PageView, std::int32_t /* x */, std::int32_t /* y */,
        std::int16_t /* modifiers */, std::int16_t /* clickCount */)
    {
        return false;
    }
    virtual bool contextClick(PageView, std::int32_t /* x */, std::int32_t /* y */,
        std::int16_t /* modifiers */, std::int16_t /* clickCount */)
    {
        return false;
    }
    // This one comes without the page context.
    virtual void pageViewChanged(PageView, std::int16_t /* changes */) { }

private:
    struct Hooks;

    ViewDoc view_ = nullptr;
    std::int32_t page_ = 0;
    FixedRect rect_;
    std::shared_ptr<int> depth_ = std::make_shared<int>(0); // of page contexts
    bool isRegistered_ = false;
};
