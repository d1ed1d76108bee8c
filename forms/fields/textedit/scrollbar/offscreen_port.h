#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

#include <functional>
#include <memory>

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
