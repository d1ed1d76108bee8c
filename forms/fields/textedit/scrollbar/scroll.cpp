#include "forms/fields/textedit/scrollbar/scroll.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/textedit/scrollbar/appearances.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "system/clock.h"

#include <algorithm>
#include <utility>

namespace {

constexpr ColorSpec white{ColorSpec::rgb, {fixedOne, fixedOne, fixedOne}};

}

// The parts

class CPDTEScrollBar::ArrowControl final : public CPDTESubControl {
public:
    ArrowControl(CPDTEScrollBar& bar, bool isStart)
        : bar_(bar)
        , isStart_(isStart)
    {
    }

    DeviceRect getBounds() const override
    {
        const std::int32_t length = bar_.getArrowLength();
        return bar_.getSpan(isStart_ ? 0 : bar_.getLength() - length, length);
    }

    bool tracksMouse() const override { return true; }

    void track(DevicePoint point, unsigned flags) override
    {
        constexpr std::uint32_t ticksPerLine = 10;
        if (flags == ScrollFlags::released)
            return;
        for (const std::uint32_t start = os::tickCount(); os::tickCount() - start < ticksPerLine;) {
        }
        if (!(flags & ScrollFlags::repeated) || PointInIntRect(point.x, point.y, getBounds()))
            isStart_ ? bar_.lineUp() : bar_.lineDown();
    }

private:
    OffscreenPort makePicture() const override
    {
        const PageViewHolder& holder = bar_.getHolder();
        return OffscreenPort::of(
            MakeArrowAppearance(IntRectToFixedRect(bar_.getArrowSize()), white, white, bar_.dark_,
                bar_.getRotation(), isStart_, holder.document),
            holder.pageView, getBounds());
    }

    CPDTEScrollBar& bar_;
    bool isStart_;
};

class CPDTEScrollBar::ThumbControl final : public CPDTESubControl {
public:
    explicit ThumbControl(CPDTEScrollBar& bar)
        : bar_(bar)
    {
    }

    DeviceRect getBounds() const override
    {
        return bar_.getSpan(bar_.getThumbOffset(), bar_.getThumbLength());
    }

    bool isVisible() const override { return bar_.getThumbLength() > 5; }
    bool tracksMouse() const override { return true; }

    void track(DevicePoint point, unsigned flags) override
    {
        if (flags == ScrollFlags::released)
            return bar_.thumbReleased();
        const std::int32_t offset = bar_.getOffsetOf(point);
        const std::int32_t way = offset - std::exchange(lastOffset_, offset);
        if (flags & ScrollFlags::repeated && way != 0 && bar_.getThumbRange() > 0)
            bar_.thumbDragged(bar_.thumbFraction_
                + static_cast<float>(way) / static_cast<float>(bar_.getThumbRange()));
    }

private:
    OffscreenPort makePicture() const override
    {
        constexpr std::int32_t shortestWithGrip = 19;
        const PageViewHolder& holder = bar_.getHolder();
        const std::int32_t length = bar_.getThumbLength();
        return OffscreenPort::of(
            MakeThumbAppearance(IntRectToFixedRect({0, 0, bar_.getThickness(), length}), white,
                bar_.dark_, bar_.getRotation(), length < shortestWithGrip, holder.document),
            holder.pageView, getBounds());
    }

    CPDTEScrollBar& bar_;
    std::int32_t lastOffset_ = 0;
};

class CPDTEScrollBar::BackgroundControl final : public CPDTESubControl {
public:
    explicit BackgroundControl(CPDTEScrollBar& bar)
        : bar_(bar)
    {
    }

    DeviceRect getBounds() const override { return bar_.getBounds(); }

    void track(DevicePoint point, unsigned) override
    {
        bar_.getOffsetOf(point) < bar_.getThumbOffset() ? bar_.pageUp() : bar_.pageDown();
    }

private:
    OffscreenPort makePicture() const override
    {
        return {bar_.getHolder().pageView, getBounds(), [this](DrawContext context) {
                    PeluViewUserInterface.setDrawColors(
                        context, ToHostColor(white), ToHostColor(white));
                    PeluViewUserInterface.fillRect(context, getBounds());
                    PeluViewUserInterface.setDrawColors(
                        context, ToHostColor(bar_.dark_), ToHostColor(bar_.dark_));
                    PeluViewUserInterface.frameRect(context, InsetIntRect(getBounds(), 1, 1));
                }};
    }

    CPDTEScrollBar& bar_;
};

CPDTEScrollBar::CPDTEScrollBar(const PageViewHolder& holder, CPDTEMetrics& metrics)
    : CPDTEControl(holder, metrics)
{
    subControls_.push_back(std::make_unique<ArrowControl>(*this, true));
    subControls_.push_back(std::make_unique<ArrowControl>(*this, false));
    subControls_.push_back(std::make_unique<ThumbControl>(*this));
    subControls_.push_back(std::make_unique<BackgroundControl>(*this));
}

CPDTEScrollBar::~CPDTEScrollBar()
{
    stopFade();
}

void CPDTEScrollBar::setDarkColor(const ColorSpec& dark)
{
    dark_ = dark.isSpace(ColorSpec::transparent) || dark == white ? ColorSpec{} : dark;
    dark_.convertToSpace(ColorSpec::rgb);
    releaseCaches(true);
}

void CPDTEScrollBar::setThumbFraction(float fraction)
{
    thumbFraction_ = std::clamp(fraction, 0.f, 1.f);
    releaseCaches(false);
}

// Geometry. Offsets count along the bar from its start.

int CPDTEScrollBar::getRotation() const
{
    const PageViewHolder& holder = getHolder();
    const CurrentPage current{holder.pageView, holder.page};
    const int turn
        = metrics_.getRotation() - PDModel.getPageRotate(PeluView.getPageViewPage(holder.pageView));
    return turn % 90 == 0 ? (turn % 360 + 360) % 360 : 0;
}

std::int32_t CPDTEScrollBar::getLength() const
{
    const auto [left, top, right, bottom] = getBounds();
    return isUpright() ? bottom - top : right - left;
}

std::int32_t CPDTEScrollBar::getThickness() const
{
    const auto [left, top, right, bottom] = getBounds();
    return isUpright() ? right - left : bottom - top;
}

std::int32_t CPDTEScrollBar::getArrowLength() const
{
    const std::int32_t length = getLength(), thickness = getThickness();
    return thickness <= length / 2 ? thickness : length <= 3 ? 1 : length / 2;
}

DeviceRect CPDTEScrollBar::getArrowSize() const
{
    return {0, 0, getThickness(), getArrowLength()};
}

std::int32_t CPDTEScrollBar::getThumbLength() const
{
    constexpr std::int32_t shortest = 6, shortestTrackInProportion = 21;
    const std::int32_t free = getLength() - 2 * getArrowLength();
    if (free < shortestTrackInProportion)
        return std::min(free, shortest);
    return std::max(
        static_cast<std::int32_t>(static_cast<float>(free) * std::min(getVisibleRatio(), 1.f)),
        shortest);
}

std::int32_t CPDTEScrollBar::getThumbRange() const
{
    return getLength() - 2 * getArrowLength() - getThumbLength();
}

std::int32_t CPDTEScrollBar::getThumbOffset() const
{
    return getArrowLength()
        + static_cast<std::int32_t>(thumbFraction_ * static_cast<float>(getThumbRange()));
}

DeviceRect CPDTEScrollBar::getSpan(std::int32_t offset, std::int32_t length) const
{
    const auto [left, top, right, bottom] = getBounds();
    switch (getRotation()) {
    case 90:
        return {left + offset, top, left + offset + length, bottom};
    case 180:
        return {left, bottom - offset - length, right, bottom - offset};
    case 270:
        return {right - offset - length, top, right - offset, bottom};
    default:
        return {left, top + offset, right, top + offset + length};
    }
}

std::int32_t CPDTEScrollBar::getOffsetOf(DevicePoint point) const
{
    const auto [left, top, right, bottom] = getBounds();
    switch (getRotation()) {
    case 90:
        return point.x - left;
    case 180:
        return bottom - 1 - point.y;
    case 270:
        return right - 1 - point.x;
    default:
        return point.y - top;
    }
}

// The pointer

bool CPDTEScrollBar::contains(DevicePoint point) const
{
    return isVisible() && isEnabled() && PointInIntRect(point.x, point.y, getBounds());
}

bool CPDTEScrollBar::contextClick(DevicePoint point)
{
    return contains(point);
}

bool CPDTEScrollBar::click(DevicePoint point, unsigned flags)
{
    if (!contains(point))
        return false;
    if (isFading_) {
        stopFade();
        opacity_ = maxOpacity;
        drawOnPage();
    }
    // The track, which comes last, is everywhere.
    CPDTESubControl& part = **std::ranges::find_if(subControls_, [&](const auto& one) {
        return one->isVisible() && PointInIntRect(point.x, point.y, one->getBounds());
    });
    part.track(point, flags);
    if (!part.tracksMouse())
        return true;
    while (PeluView.isMouseButtonDown()) {
        point = PeluView.getMousePosition(getHolder().pageView);
        part.track(point, flags | ScrollFlags::repeated);
    }
    part.track(point, ScrollFlags::released);
    return true;
}

bool CPDTEScrollBar::adjustCursor(DevicePoint point)
{
    if (!isVisible() || !isEnabled())
        return false;
    const bool isInside = contains(point);
    if (isInside)
        PeluView.setCursor(PeluView.getStandardCursor(0));
    if (isInside ? opacity_ >= maxOpacity : opacity_ <= minOpacity)
        return isInside;
    if (isInside)
        isFadingIn_ = true;
    else
        turnFade();
    startFade();
    return isInside;
}

// Fading

void CPDTEScrollBar::startFade()
{
    constexpr std::int32_t period = 5;
    if (std::exchange(isFading_, true))
        return;
    fadeTick_.reset();
    PeluView.registerIdleProc(hostCallback<fadeOnIdle>(), this, period);
}

void CPDTEScrollBar::stopFade()
{
    if (std::exchange(isFading_, false))
        PeluView.unregisterIdleProc(hostCallback<fadeOnIdle>(), this);
}

// A bar that is left lights up once more before it fades out.
void CPDTEScrollBar::turnFade()
{
    if (std::exchange(isFadingIn_, false) && opacity_ > minOpacity)
        opacity_ = std::min(opacity_ + fixedOne / 3, maxOpacity);
}

void CPDTEScrollBar::fadeOnIdle(void* data)
{
    auto& bar = *static_cast<CPDTEScrollBar*>(data);
    const PageViewHolder& holder = bar.getHolder();
    const CurrentPage current{holder.pageView, holder.page};
    if (!bar.contains(PeluView.getMousePosition(holder.pageView)) && !PeluView.isMouseButtonDown())
        bar.turnFade();
    bar.drawOnPage();
}

void CPDTEScrollBar::drawOnPage()
{
    const PageView pageView = getHolder().pageView;
    const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
    const AtEnd release([&] { PeluViewUserInterface.releasePageViewContext(pageView, context); });
    draw(context);
}

void CPDTEScrollBar::draw(DrawContext context)
{
    // Zoom and content change the parts.
    const std::array sizes{getLength(), getThickness(), getThumbLength(), getRotation()};
    if (std::exchange(drawnSizes_, sizes) != sizes)
        releaseCaches(true);
    if (isFading_)
        fadeStep(context);
    else
        CPDTEControl::draw(context);
}

void CPDTEScrollBar::fadeStep(DrawContext context)
{
    const std::uint32_t now = os::tickCount();
    const auto ticks = static_cast<Fixed>(std::min(now - fadeTick_.value_or(now), 10u));
    fadeTick_ = now;
    const Fixed sixteenths = isFadingIn_ ? ticks / 3 : -(ticks / 2);
    opacity_ = std::clamp(opacity_ + sixteenths * (fixedOne / 16), minOpacity, maxOpacity);
    if (opacity_ == (isFadingIn_ ? maxOpacity : minOpacity))
        stopFade();
    if (isFadingIn_ || !isVisible())
        return CPDTEControl::draw(context);
    // What was drawn before would show through.
    const OffscreenPort whole{getHolder().pageView, getBounds(), [this](DrawContext inner) {
                                  drawBackground(inner);
                                  CPDTEControl::draw(inner);
                              }};
    whole.copyTo(context, getBounds());
}

// By any distance

void CPDTEScroll::setThumbPosition(Fixed offset)
{
    const double range = double{0} + getContentExtent() - getViewExtent();
    setThumbFraction(range > 0 ? static_cast<float>(offset / range) : 0);
}

float CPDTEScroll::getVisibleRatio() const
{
    return static_cast<float>(getViewExtent())
        / static_cast<float>(std::max(getContentExtent(), 1));
}

void CPDTEScroll::thumbDragged(float fraction)
{
    const double range = std::max(double{0} + getContentExtent() - getViewExtent(), 0.0);
    scrollTo(static_cast<Fixed>(range * std::clamp(fraction, 0.f, 1.f)), fraction >= 1);
}
