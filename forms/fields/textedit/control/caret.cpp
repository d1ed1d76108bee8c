#include "forms/fields/textedit/control/caret_layer.h"
#include "forms/fields/textedit/control/spaces.h"
#include "forms/fields/textedit/control/watches.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_support.h"

#include <cmath>

void PeluTextEditCtrl::setCaretPosition(FixedPoint point)
{
    point.x = std::clamp(point.x, 0, getUprightSize(getTextBox()).x);
    // Text that stands on its head or runs downwards has the caret's foot top left on the screen.
    if (rotation_ == 180)
        point.y = Sum(point.y, caretHeight_);
    else if (rotation_ == 270)
        point.y = Sum(point.y, caretWidth_);
    caretPos_ = Mapped(point, getTextToPageMatrix());
    if (caretCreated_)
        updateCaret(false);
}

void PeluTextEditCtrl::setCaretSize(Fixed width, Fixed height)
{
    if (width == 0 && height == 0)
        return;
    if (rotation_ % 180 != 0)
        std::swap(width, height);
    if (caretCreated_ && width == caretWidth_ && height == caretHeight_)
        return;
    caretWidth_ = width;
    caretHeight_ = height;
    if (active_)
        createCaret();
}

DevicePoint PeluTextEditCtrl::getCaretDeviceSize() const
{
    float horizontal = 1, vertical = 1;
    PeluView.getDeviceScale(pageView_, &horizontal, &vertical);
    const auto scaled = [](Fixed length, float scale) {
        return static_cast<std::int32_t>(std::lround(PeluSupport.fixedToFloat(length) * scale));
    };
    return {scaled(caretWidth_, horizontal), scaled(caretHeight_, vertical)};
}

void PeluTextEditCtrl::createCaret()
{
    const DevicePoint size = getCaretDeviceSize();
    caretLayer_->setCaretSize(std::max(size.x, 1), std::max(size.y, 1));
    caretCreated_ = true;
}

void PeluTextEditCtrl::updateCaret(bool force)
{
    const DeviceRect box = pageRectToDevice(pageView_, getTextBox(), true);
    const DevicePoint size = getCaretDeviceSize();
    const DevicePoint wantedFirst = pagePointToDevice(pageView_, caretPos_, true);
    const DevicePoint wantedSecond{wantedFirst.x + size.x, wantedFirst.y + size.y};
    if (wantedSecond.x < box.left || wantedFirst.x > box.right || wantedSecond.y < box.top
        || wantedFirst.y > box.bottom) {
        caretLeftView();
        return;
    }
    const DevicePoint first = ClampPointToRect(wantedFirst, box);
    const DevicePoint second = ClampPointToRect(wantedSecond, box);
    const bool isCut = first != wantedFirst || second != wantedSecond;
    if (isCut) {
        caretLayer_->setCaretSize(std::max(second.x - first.x, 1), std::max(second.y - first.y, 1));
        caretCreated_ = true;
    } else if (!caretCreated_ || force || caretNeedsResize_) {
        createCaret();
    }
    caretNeedsResize_ = isCut;
    caretLayer_->setCaretPos(first);
    if (std::exchange(caretOutOfView_, false) && caretVisible_ && !caretSuspended_)
        caretLayer_->showCaret();
    if (shown_ && std::exchange(scrollIntoView_, false))
        scrollCaretIntoView(first, second);
}

void PeluTextEditCtrl::scrollCaretIntoView(DevicePoint first, DevicePoint second)
{
    constexpr std::int32_t margin = 2;
    const DeviceRect area = PeluView.getAperture(pageView_);
    const auto shift = [](std::int32_t from, std::int32_t to, std::int32_t extent) {
        return (from < 0 ? from - margin : 0) + (to > extent ? to + margin - extent : 0);
    };
    const std::int32_t dx = shift(first.x, second.x, area.right - area.left);
    const std::int32_t dy = shift(first.y, second.y, area.bottom - area.top);
    if (dx != 0 || dy != 0)
        PeluView.scrollTo(pageView_, area.left + dx, area.top + dy);
}

void PeluTextEditCtrl::showCaret()
{
    if (active_ && caretCreated_ && !std::exchange(caretVisible_, true) && !caretSuspended_
        && !caretOutOfView_)
        caretLayer_->showCaret();
}

void PeluTextEditCtrl::hideCaret()
{
    if (active_ && caretCreated_ && std::exchange(caretVisible_, false))
        caretLayer_->hideCaret();
}

void PeluTextEditCtrl::beginCaretHide()
{
    if (caretSuspended_++ == 0)
        caretLayer_->hideCaret();
}

void PeluTextEditCtrl::endCaretHide()
{
    if (--caretSuspended_ == 0 && caretVisible_ && caretCreated_ && !caretOutOfView_ && !ending_)
        caretLayer_->showCaret();
}

void PeluTextEditCtrl::caretLeftView()
{
    caretOutOfView_ = true;
    caretLayer_->hideCaret();
}

void PeluTextEditCtrl::refreshCaret()
{
    if (caretCreated_)
        updateCaret(true);
}

void PeluTextEditCtrl::onCaretCallback(void* data)
{
    auto& control = *static_cast<PeluTextEditCtrl*>(data);
    if (!control.active_ || control.ending_)
        return;
    const CaretHide hidden{control};
    control.updateCaret(false);
}

HostCallback<void(void*)> PeluTextEditCtrl::caretCallback()
{
    return hostCallback<onCaretCallback>();
}
