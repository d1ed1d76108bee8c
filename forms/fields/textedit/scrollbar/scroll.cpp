/*
 * Lays out the parts of a scroll bar on the screen and follows the pointer over them. Sizes are
 * worked out as offsets along the bar from its start; getSpan turns offsets into device rectangles
 * and getOffsetOf turns points into offsets, so one set of sums serves all four rotations. Host
 * callbacks reach the bar through offer, click finds the topmost part under the point, and that
 * part calls the line, page or thumb methods that a subclass supplies. The device bounds need the
 * bar's page to be current, which offer and the destructor see to.
 */
#include "forms/fields/textedit/scrollbar/scroll.h"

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

// A bar answers for its own page view, with its page current.
template <class Handle> bool offer(void* data, PageView pageView, Handle handle)
{
    auto& bar = *static_cast<CPDTEScrollBar*>(data);
    if (pageView != bar.getHolder().pageView)
        return false;
    const CurrentPage current{pageView, bar.getHolder().page};
    return handle(bar);
}

bool clickProc(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* data)
{
    return offer(data, pageView, [&](CPDTEScrollBar& bar) { return bar.click({x, y}); });
}

bool contextClickProc(
    PageView pageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* data)
{
    return offer(data, pageView, [&](CPDTEScrollBar& bar) { return bar.contextClick({x, y}); });
}

bool cursorProc(PageView pageView, std::int32_t x, std::int32_t y, void* data)
{
    return offer(data, pageView, [&](CPDTEScrollBar& bar) { return bar.adjustCursor({x, y}); });
}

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
        // The second arrow begins one arrow length before the end: in a bar of 100 with arrows of
        // 15 it covers the offsets 85 to 99.
        const std::int32_t length = bar_.getArrowLength();
        return bar_.getSpan(isStart_ ? 0 : bar_.getLength() - length, length);
    }

    bool tracksMouse() const override { return true; }

    void track(DevicePoint point, Press press) override
    {
        constexpr std::uint32_t ticksPerLine = 10;
        if (press == Press::released)
            return;
        // Each press or repeat waits 10 ticks before it scrolls, which sets the pace of a held
        // arrow. The difference of unsigned counts stays right when the tick count wraps round.
        for (const std::uint32_t start = os::tickCount(); os::tickCount() - start < ticksPerLine;) {
        }
        // The first press counts without a test, since click has found the point inside. While the
        // button is held the arrow rests when the pointer leaves it and goes on when it comes
        // back.
        if (press == Press::begun || PointInIntRect(point.x, point.y, getBounds()))
            isStart_ ? bar_.lineUp() : bar_.lineDown();
    }

private:
    OffscreenPort makePicture() const override
    {
        const PageViewHolder& holder = bar_.holder_;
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

    // The length is 6 or more unless fewer than 6 pixels are free between the arrows. The thumb is
    // then neither drawn nor clicked, and the track takes the press.
    bool isVisible() const override { return bar_.getThumbLength() > 5; }
    bool tracksMouse() const override { return true; }

    void track(DevicePoint point, Press press) override
    {
        if (press == Press::released)
            return bar_.thumbReleased();
        // The press itself only stores its offset, from which the first held call measures. Each
        // later call counts from the one before it.
        const std::int32_t offset = bar_.getOffsetOf(point);
        const std::int32_t way = offset - std::exchange(lastOffset_, offset);
        // Pixels become a share of the range: with a range of 50, a move of 5 adds 0.1 to the
        // fraction. A thumb that fills its track has a range of 0, which must not be divided by.
        if (press == Press::held && way != 0 && bar_.getThumbRange() > 0)
            bar_.thumbDragged(bar_.thumbFraction_
                + static_cast<float>(way) / static_cast<float>(bar_.getThumbRange()));
    }

private:
    OffscreenPort makePicture() const override
    {
        constexpr std::int32_t shortestWithGrip = 19;
        const PageViewHolder& holder = bar_.holder_;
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

    void track(DevicePoint point, Press) override
    {
        // A visible thumb lies above the track and takes its own presses, so what arrives here is
        // before it or after it.
        bar_.getOffsetOf(point) < bar_.getThumbOffset() ? bar_.pageUp() : bar_.pageDown();
    }

private:
    OffscreenPort makePicture() const override
    {
        return {bar_.holder_.pageView, getBounds(), [this](DrawContext context) {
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

CPDTEScrollBar::CPDTEScrollBar(const PageViewHolder& holder, const CPDTEMetrics& metrics)
    : holder_(holder)
    , metrics_(metrics)
{
    // The order matters. click takes the first visible part that holds the point and drawParts
    // paints from the last to the first, so the track has to stay at the end; as it covers the
    // whole bar, click is sure to find a part.
    parts_.push_back(std::make_unique<ArrowControl>(*this, true));
    parts_.push_back(std::make_unique<ArrowControl>(*this, false));
    parts_.push_back(std::make_unique<ThumbControl>(*this));
    parts_.push_back(std::make_unique<BackgroundControl>(*this));
}

CPDTEScrollBar::~CPDTEScrollBar()
{
    // The idle procedure and the three event procedures carry this pointer as their data, so they
    // have to be gone before the object is. The repaint of the area comes last and needs the page
    // to be current for its bounds.
    stopFade();
    setRegistered(false);
    const CurrentPage current{holder_.pageView, holder_.page};
    const DeviceRect bounds = getBounds();
    PeluView.invalidateRect(holder_.pageView, &bounds);
}

void CPDTEScrollBar::setRegistered(bool on)
{
    // A call that changes nothing returns here, so the procedures are never registered twice for
    // one bar.
    if (std::exchange(isRegistered_, on) == on)
        return;
    if (on) {
        PeluView.registerClickProc(hostCallback<clickProc>(), this);
        PeluView.registerPageViewContextClick(hostCallback<contextClickProc>(), this);
        PeluView.registerCursorProc(hostCallback<cursorProc>(), this);
    } else {
        PeluView.unregisterClickProc(hostCallback<clickProc>(), this);
        PeluView.unregisterPageViewContextClick(hostCallback<contextClickProc>(), this);
        PeluView.unregisterCursorProc(hostCallback<cursorProc>(), this);
    }
}

void CPDTEScrollBar::setDarkColor(const ColorSpec& dark)
{
    // The parts are filled with white, so outlines in white would not be seen.
    dark_ = dark.isSpace(ColorSpec::transparent) || dark == white ? ColorSpec{} : dark;
    dark_.convertToSpace(ColorSpec::rgb);
    // The outline colour is drawn into the picture of each part, so all of them have to be made
    // again.
    releaseCaches(true);
}

void CPDTEScrollBar::setThumbFraction(float fraction)
{
    thumbFraction_ = std::clamp(fraction, 0.f, 1.f);
    // The pictures of the parts do not depend on where the thumb stands, as they are copied to
    // their current bounds. The composite does, so it alone goes.
    releaseCaches(false);
}

// Sizes and places

DeviceRect CPDTEScrollBar::getBounds() const
{
    return metrics_.getSubRectDevice(CPDTEMetrics::scrollBar);
}

int CPDTEScrollBar::getRotation() const
{
    const PageView pageView = holder_.pageView;
    const CurrentPage current{pageView, holder_.page};
    // The page's rotation is taken off the field's: a field at 90 on a page at 90 stands upright
    // on the screen. A field at 0 on a page at 90 gives -90, which becomes 270. What is not a
    // right angle counts as 0.
    const int turn
        = metrics_.getRotation() - PDModel.getPageRotate(PeluView.getPageViewPage(pageView));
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
    // An arrow is square while two of them fit into the bar, else it takes half of the length, or
    // 1 pixel in a bar of 3 or less. With a thickness of 15, a length of 100 gives 15 and a length
    // of 20 gives 10.
    return thickness <= length / 2 ? thickness : length <= 3 ? 1 : length / 2;
}

DeviceRect CPDTEScrollBar::getArrowSize() const
{
    return {0, 0, getThickness(), getArrowLength()};
}

std::int32_t CPDTEScrollBar::getThumbLength() const
{
    constexpr std::int32_t shortest = 6, shortestTrackInProportion = 21;
    // From 21 free pixels on, the thumb takes the visible share of them, but no fewer than 6: 70
    // free pixels and a ratio of 0.4 make 28. A shorter track gets a thumb of 6, or of whatever is
    // free.
    const std::int32_t free = getLength() - 2 * getArrowLength();
    if (free < shortestTrackInProportion)
        return std::min(free, shortest);
    return std::max(
        static_cast<std::int32_t>(static_cast<float>(free) * std::min(getVisibleRatio(), 1.f)),
        shortest);
}

std::int32_t CPDTEScrollBar::getThumbRange() const
{
    // How far the start of the thumb can travel: 100 - 2 * 15 - 28 is 42. It does not fall below
    // 0, because the thumb is never longer than the free space.
    return getLength() - 2 * getArrowLength() - getThumbLength();
}

std::int32_t CPDTEScrollBar::getThumbOffset() const
{
    // Fraction 0 sets the thumb against the first arrow and 1 against the second. With the numbers
    // above, 0.5 gives 15 + 21, which is 36.
    return getArrowLength()
        + static_cast<std::int32_t>(thumbFraction_ * static_cast<float>(getThumbRange()));
}

DeviceRect CPDTEScrollBar::getSpan(std::int32_t offset, std::int32_t length) const
{
    const auto [left, top, right, bottom] = getBounds();
    // Right and bottom are exclusive. At 180 and 270 the bar starts at its far edge, so the span
    // is counted back from there: offset 0 and length 15 in a bar from 50 to 150 give 135 to 150.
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
    // This undoes getSpan for a single pixel. At 180 and 270 the last pixel inside has offset 0,
    // hence the 1 that is taken off: with a bottom of 150, y = 149 gives 0. Points outside give
    // offsets below 0 or past the length, and dragging uses them as they are.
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
    return isVisible() && PointInIntRect(point.x, point.y, getBounds());
}

bool CPDTEScrollBar::click(DevicePoint point)
{
    if (!contains(point))
        return false;
    // A fade under way is cut short at full opacity, so that drawing during the loop below does
    // not take further fade steps.
    if (isFading_) {
        stopFade();
        opacity_ = maxOpacity;
        drawOnPage();
    }
    using Press = CPDTESubControl::Press;
    // The track, which comes last, is everywhere.
    CPDTESubControl& part = **std::ranges::find_if(parts_, [&](const auto& one) {
        return one->isVisible() && PointInIntRect(point.x, point.y, one->getBounds());
    });
    part.track(point, Press::begun);
    if (!part.tracksMouse())
        return true;
    // The loop asks for the mouse again and again, so a part hears of `held` even while the
    // pointer stands still. That is what makes an arrow repeat.
    while (PeluView.isMouseButtonDown()) {
        point = PeluView.getMousePosition(holder_.pageView);
        part.track(point, Press::held);
    }
    part.track(point, Press::released);
    return true;
}

bool CPDTEScrollBar::adjustCursor(DevicePoint point)
{
    if (!isVisible())
        return false;
    const bool isInside = contains(point);
    if (isInside)
        PeluView.setCursor(PeluView.getStandardCursor(0));
    // The opacity is already where the pointer's place wants it, so no fade is started.
    if (isInside ? opacity_ >= maxOpacity : opacity_ <= minOpacity)
        return isInside;
    if (isInside)
        isFadingIn_ = true;
    else
        turnFade();
    // During a fade this changes nothing, so further moves of the pointer only set the direction.
    startFade();
    return isInside;
}
