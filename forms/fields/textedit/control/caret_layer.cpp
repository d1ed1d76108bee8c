#include "forms/fields/textedit/control/caret_layer.h"

#include "forms/fields/textedit/control/edit_control.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/host_process.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/notifications.h"
#include "system/clock.h"

CaretLayer::CaretLayer(PeluTextEditCtrl& control)
    : control_(control)
{
    PeluView.registerIdleProc(hostCallback<blink>(), this, 0);
    if (IsBrowserPluginHost())
        PeluView.registerNotification(
            HostNotification::didDrawPageView, extensionID, painter(), this);
}

CaretLayer::~CaretLayer()
{
    PeluView.unregisterIdleProc(hostCallback<blink>(), this);
    if (IsBrowserPluginHost())
        PeluView.unregisterNotification(
            HostNotification::didDrawPageView, extensionID, painter(), this);
}

void CaretLayer::setCaretSize(std::int32_t width, std::int32_t height)
{
    suspendCaret();
    size_ = {width, height};
}

void CaretLayer::setCaretPos(DevicePoint position)
{
    suspendCaret();
    position_ = position;
    if (caretShown_)
        toggle();
}

void CaretLayer::hideCaret()
{
    suspendCaret();
    caretShown_ = caretDrawn_ = false;
}

void CaretLayer::showCaret()
{
    if (!caretDrawn_)
        toggle();
    caretShown_ = caretDrawn_ = true;
}

void CaretLayer::suspendCaret()
{
    if (caretDrawn_)
        toggle();
}

void CaretLayer::blink(void* data)
{
    constexpr std::uint32_t blinkTicks = 32;
    auto& layer = *static_cast<CaretLayer*>(data);
    if (!layer.active_ || !layer.caretShown_ || os::tickCount() <= layer.nextBlinkTick_)
        return;
    layer.toggle();
    layer.nextBlinkTick_ = os::tickCount() + blinkTicks;
}

void CaretLayer::paintAfterDrawing(PageView pageView, void* data)
{
    auto& layer = *static_cast<CaretLayer*>(data);
    if (!layer.caretDrawn_ || pageView != layer.control_.getPageView())
        return;
    tryHost([&] {
        const HostColor former = PeluView.getDrawingColor(pageView);
        PeluView.setDrawingColor(pageView, {ColorSpec::rgb, {}});
        PeluView.drawRect(pageView, layer.drawnRect_);
        PeluView.setDrawingColor(pageView, former);
    });
}

HostCallback<void()> CaretLayer::painter()
{
    return hostCallback<paintAfterDrawing>();
}

void CaretLayer::toggle()
{
    const PageView pageView = control_.getPageView();
    const AVPageViewMgr::PageContext page{control_, pageView};
    tryHost([&] {
        if (!caretDrawn_) {
            const DeviceRect aperture = PeluView.getAperture(pageView);
            drawnRect_ = OffsetIntRect(
                {0, 0, size_.x, size_.y}, aperture.left + position_.x, aperture.top + position_.y);
        }
        if (IsBrowserPluginHost())
            PeluView.invalidateRect(pageView, &drawnRect_);
        else
            PeluView.invertRect(pageView, drawnRect_, false);
        caretDrawn_ = !caretDrawn_;
    });
}
