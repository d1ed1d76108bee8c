/*
 * Draws something once into a picture off the screen, from which copyTo can then paint it as often
 * as needed, opaque or translucent. The constructor runs the caller's drawing to its end before it
 * returns.
 */
#include "forms/fields/textedit/scrollbar/offscreen_port.h"

#include "forms/engine/base/at_end.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

constexpr auto& host = PeluViewUserInterface;

}

OffscreenPort::OffscreenPort(
    PageView pageView, const DeviceRect& bounds, const std::function<void(DrawContext)>& draw)
    : port_(host.getDrawingPort(pageView, bounds), {pageView})
{
    const DrawContext context = host.acquireDrawContext(port_.get());
    // The context goes back on every way out, also when draw throws.
    const AtEnd release([context] { host.releaseDrawContext(context); });
    draw(context);
    host.flushDrawContext(context);
}

OffscreenPort OffscreenPort::of(CosObj form, PageView pageView, const DeviceRect& bounds)
{
    // The returned port is fully drawn before this runs, so the form still exists while it is
    // being drawn.
    const AtEnd destroy([form] {
        if (!IsNull(form))
            Cos.destroyObject(form);
    });
    return {pageView, bounds,
        [&](DrawContext context) { host.drawFormXObject(context, form, bounds, 0, 0); }};
}

void OffscreenPort::Dispose::operator()(HostImage port) const
{
    host.disposePort(pageView, port);
}

void OffscreenPort::copyTo(DrawContext context, const DeviceRect& rect, Fixed opacity) const
{
    const DeviceRect bounds = host.getPortBounds(port_.get());
    if (opacity < fixedOne)
        host.copyPortWithOpacity(context, port_.get(), opacity, bounds, rect);
    else
        host.copyPort(context, port_.get(), bounds, rect);
}
