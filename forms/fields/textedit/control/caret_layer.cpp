#include "forms/fields/textedit/control/caret_layer.h"

#include "forms/fields/textedit/control/edit_control.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/host_process.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/notifications.h"
#include "system/clock.h"
#include "system/keyboards.h"

namespace {

constexpr std::uint32_t blinkTicks = 32;

// The caret is inverted pixels. A browser can't invert any: there it is painted after each drawing
// of the page view, and erased by another.
class MacTextEditCtrl final : public PeluTextEditMDImpl {
public:
    explicit MacTextEditCtrl(PeluTextEditCtrl& control)
        : control_(control)
    {
        PeluView.registerIdleProc(hostCallback<blink>(), this, 0);
        if (IsBrowserPluginHost())
            PeluView.registerNotification(
                HostNotification::didDrawPageView, extensionID, painter(), this);
    }

    ~MacTextEditCtrl() override
    {
        PeluView.unregisterIdleProc(hostCallback<blink>(), this);
        if (IsBrowserPluginHost())
            PeluView.unregisterNotification(
                HostNotification::didDrawPageView, extensionID, painter(), this);
    }

    void setActive(bool active) override { active_ = active; }

    bool insertTypedText(std::u16string_view characters, std::int16_t modifiers) override
    {
        if (characters.size() == 1 && (characters[0] == pageUpKey || characters[0] == pageDownKey))
            return false;
        control_.handleTypedText(characters, modifiers);
        return true;
    }

    void setCaretSize(std::int32_t width, std::int32_t height) override
    {
        suspendCaret();
        size_ = {width, height};
    }

    void setCaretPos(DevicePoint position) override
    {
        suspendCaret();
        position_ = position;
        if (caretShown_)
            toggle();
    }

    void hideCaret() override
    {
        suspendCaret();
        caretShown_ = caretDrawn_ = false;
    }

    void showCaret() override
    {
        if (!caretDrawn_)
            toggle();
        caretShown_ = caretDrawn_ = true;
    }

    void suspendCaret() override
    {
        if (caretDrawn_)
            toggle();
    }

    std::uint32_t pendingKeyEventTime() const override { return os::pendingKeyEventTime(); }

private:
    static void blink(void* data)
    {
        auto& layer = *static_cast<MacTextEditCtrl*>(data);
        if (!layer.active_ || !layer.caretShown_ || os::tickCount() <= layer.nextBlinkTick_)
            return;
        layer.toggle();
        layer.nextBlinkTick_ = os::tickCount() + blinkTicks;
    }

    static void paintAfterDrawing(PageView pageView, void* data)
    {
        auto& layer = *static_cast<MacTextEditCtrl*>(data);
        if (!layer.caretDrawn_ || pageView != layer.control_.getPageView())
            return;
        tryHost([&] {
            const HostColor former = PeluView.getDrawingColor(pageView);
            PeluView.setDrawingColor(pageView, {ColorSpec::rgb, {}});
            PeluView.drawRect(pageView, layer.drawnRect_);
            PeluView.setDrawingColor(pageView, former);
        });
    }
    static void* painter() { return reinterpret_cast<void*>(hostCallback<paintAfterDrawing>()); }

    void toggle()
    {
        const PageView pageView = control_.getPageView();
        const AVPageViewMgr::PageContext page{control_, pageView};
        tryHost([&] {
            if (!caretDrawn_) {
                const DeviceRect aperture = PeluView.getAperture(pageView);
                drawnRect_ = OffsetIntRect({0, 0, size_.x, size_.y}, aperture.left + position_.x,
                    aperture.top + position_.y);
            }
            if (IsBrowserPluginHost())
                PeluView.invalidateRect(pageView, &drawnRect_);
            else
                PeluView.invertRect(pageView, drawnRect_, false);
            caretDrawn_ = !caretDrawn_;
        });
    }

    PeluTextEditCtrl& control_;
    DevicePoint size_;
    DevicePoint position_;
    DeviceRect drawnRect_; // where it is erased, however the view has scrolled since
    bool caretShown_ = false;
    bool caretDrawn_ = false;
    bool active_ = false;
    std::uint32_t nextBlinkTick_ = 0;
};

}

std::unique_ptr<PeluTextEditMDImpl> NewMacTextEditCtrl(PeluTextEditCtrl& control)
{
    return std::make_unique<MacTextEditCtrl>(control);
}
