#pragma once

#include "forms/fields/textedit/scrollbar/metrics.h"
#include "forms/util/values/color_spec.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <functional>
#include <memory>
#include <optional>

struct PageViewHolder {
    PageView pageView;
    std::int32_t page;
    CosDoc document; // in which pictures are made: a scratch document
};

// How a press is told to those who follow it.
namespace ScrollFlags {
inline constexpr unsigned pressed = 2;
inline constexpr unsigned doubleClick = 6;
inline constexpr unsigned repeated = 8; // the button is still held
inline constexpr unsigned released = 16; // comes alone
}

// A picture off the screen, or none.
class OffscreenPort {
public:
    OffscreenPort() = default;
    OffscreenPort(
        PageView pageView, const DeviceRect& bounds, const std::function<void(DrawContext)>& draw);
    // A port that draws a form XObject, which it takes over.
    static OffscreenPort of(CosObj form, PageView pageView, const DeviceRect& bounds);

    explicit operator bool() const { return port_ != nullptr; }
    void copyTo(DrawContext context, const DeviceRect& rect, Fixed opacity = fixedOne) const;

private:
    struct Dispose {
        void operator()(HostImage port) const;
        PageView pageView;
    };
    std::unique_ptr<HostImageRecord, Dispose> port_;
};

// A part of a control, which keeps its picture.
class CPDTESubControl {
public:
    virtual ~CPDTESubControl() = default;

    virtual DeviceRect getBounds() const = 0;
    virtual bool isVisible() const { return true; } // else it takes no clicks either
    virtual bool tracksMouse() const { return false; } // until the button is released
    virtual void track(DevicePoint point, unsigned flags) = 0;

    const OffscreenPort& getPicture();
    void releasePicture() { picture_ = {}; }

protected:
    virtual OffscreenPort makePicture() const = 0;

private:
    OffscreenPort picture_;
};

// What the plug-in draws on a page view itself, in the place that its metrics have for a scroll
// bar. It is translucent until it is used.
class CPDTEControl {
public:
    // The metrics must outlive it.
    CPDTEControl(const PageViewHolder& holder, CPDTEMetrics& metrics);
    virtual ~CPDTEControl();
    CPDTEControl(const CPDTEControl&) = delete;
    CPDTEControl& operator=(const CPDTEControl&) = delete;

    // While registered it gets the clicks and moves of its page view before anybody else.
    void setRegistered(bool on);
    void setPageNumber(std::int32_t page) { holder_.page = page; }
    const PageViewHolder& getHolder() const { return holder_; }
    DeviceRect getBounds() const;

    // What lies under it while it is translucent. The picture is lent, and may be null; a
    // transparent colour changes nothing.
    void setBackgroundPicture(HostImage picture);
    void setFillColor(const ColorSpec& color);
    void releaseCaches(bool all); // all of them when a size or a colour has changed

    virtual void draw(DrawContext context);
    // These answer whether the point is the control's. A click is followed until the release.
    virtual bool adjustCursor(DevicePoint) { return false; }
    virtual bool click(DevicePoint, unsigned /* flags */) { return false; }
    virtual bool contextClick(DevicePoint) { return false; }
    virtual bool isEnabled() const { return true; }
    virtual bool isVisible() const { return true; }

protected:
    static constexpr Fixed minOpacity = fixedOne / 2;
    static constexpr Fixed maxOpacity = fixedOne;

    void drawBackground(DrawContext context) const;

    CPDTEMetrics& metrics_;
    std::vector<std::unique_ptr<CPDTESubControl>> subControls_; // from the topmost
    Fixed opacity_ = minOpacity;

private:
    void drawSubControls(DrawContext context);

    PageViewHolder holder_;
    HostImage backgroundPicture_ = nullptr;
    std::optional<ColorSpec> fill_;
    OffscreenPort composite_;
    bool isRegistered_ = false;
};
