/*
 * Paints the bar from pictures that are made once and kept, and moves its opacity in small steps
 * during idle time. draw first drops pictures that no longer fit, then either takes a fade step or
 * paints at the present opacity. An opaque bar copies its parts one by one, a translucent one goes
 * through composite_. startFade registers fadeOnIdle, which draws on the page until fadeStep
 * reaches the end of the range and unregisters it.
 */
#include "forms/fields/textedit/scrollbar/scroll.h"

#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/screen/page_drawing.h"
#include "pellumo/api/pelu_view.h"
#include "system/clock.h"

#include <algorithm>
#include <utility>

// How a bar is drawn, and how it fades in and out.

const OffscreenPort& CPDTESubControl::getPicture()
{
    if (!picture_)
        picture_ = makePicture();
    return picture_;
}

void CPDTEScrollBar::setBackgroundPicture(HostImage picture)
{
    backgroundPicture_ = picture;
    // The old picture is part of the composite, but not of the parts.
    releaseCaches(false);
}

void CPDTEScrollBar::setFillColor(const ColorSpec& color)
{
    if (!color.isSpace(ColorSpec::transparent))
        fill_ = color;
}

void CPDTEScrollBar::releaseCaches(bool all)
{
    composite_ = {};
    if (all)
        for (const auto& part : parts_)
            part->releasePicture();
}

void CPDTEScrollBar::drawOnPage()
{
    const PageView pageView = holder_.pageView;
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
        drawWithOpacity(context);
}

void CPDTEScrollBar::drawWithOpacity(DrawContext context)
{
    if (!isVisible())
        return;
    if (opacity_ >= maxOpacity)
        return drawParts(context);
    // If the parts were blended one by one, the track would show through the thumb and the arrows.
    // They are joined in one picture first, and the opacity is applied once.
    if (!composite_)
        composite_ = {holder_.pageView, getBounds(), [this](DrawContext inner) {
                          drawBackground(inner);
                          drawParts(inner);
                      }};
    composite_.copyTo(context, getBounds(), opacity_);
}

void CPDTEScrollBar::drawBackground(DrawContext context) const
{
    const DeviceRect bounds = getBounds();
    if (backgroundPicture_)
        PeluViewUserInterface.copyPort(context, backgroundPicture_, bounds, bounds);
    if (fill_) {
        PeluViewUserInterface.setDrawColors(context, ToHostColor(*fill_), ToHostColor(*fill_));
        PeluViewUserInterface.fillRect(context, bounds);
    }
}

void CPDTEScrollBar::drawParts(DrawContext context)
{
    // The list starts with the topmost part, so it is painted backwards.
    for (auto part = parts_.rbegin(); part != parts_.rend(); ++part)
        if ((*part)->isVisible())
            (*part)->getPicture().copyTo(context, (*part)->getBounds());
}

// Fading

void CPDTEScrollBar::startFade()
{
    constexpr std::int32_t period = 5;
    if (std::exchange(isFading_, true))
        return;
    // With no last tick the first step counts 0 ticks, so the time since an earlier fade does not
    // make it jump.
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
    // The flag is cleared by the first call, so the lift of a third comes once for each fade in:
    // 9/16 goes to about 0.9, and 3/4 stops at 1.
    if (std::exchange(isFadingIn_, false) && opacity_ > minOpacity)
        opacity_ = std::min(opacity_ + fixedOne / 3, maxOpacity);
}

void CPDTEScrollBar::fadeOnIdle(void* data)
{
    auto& bar = *static_cast<CPDTEScrollBar*>(data);
    const PageView pageView = bar.holder_.pageView;
    const CurrentPage current{pageView, bar.holder_.page};
    // The pointer is looked up at every step, so a fade in turns round even if no cursor call
    // tells that it has left. A held button puts that off.
    if (!bar.contains(PeluView.getMousePosition(pageView)) && !PeluView.isMouseButtonDown())
        bar.turnFade();
    bar.drawOnPage();
}

void CPDTEScrollBar::fadeStep(DrawContext context)
{
    const std::uint32_t now = os::tickCount();
    // Five ticks give 1 sixteenth when fading in and 2 when fading out, so the way between 1/2 and
    // 1 takes 8 steps up and 4 down. Counting at most 10 ticks limits a late step to 3 up or 5
    // down.
    const auto ticks = static_cast<Fixed>(std::min(now - fadeTick_.value_or(now), 10u));
    fadeTick_ = now;
    const Fixed sixteenths = isFadingIn_ ? ticks / 3 : -(ticks / 2);
    opacity_ = std::clamp(opacity_ + sixteenths * (fixedOne / 16), minOpacity, maxOpacity);
    if (opacity_ == (isFadingIn_ ? maxOpacity : minOpacity))
        stopFade();
    // Fading in only adds to what the page shows, so the bar can go straight over its last
    // drawing.
    if (isFadingIn_ || !isVisible())
        return drawWithOpacity(context);
    // What was drawn before would show through.
    const OffscreenPort whole{holder_.pageView, getBounds(), [this](DrawContext inner) {
                                  drawBackground(inner);
                                  drawWithOpacity(inner);
                              }};
    whole.copyTo(context, getBounds());
}
