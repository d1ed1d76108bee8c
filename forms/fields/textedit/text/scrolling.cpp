#include "forms/fields/textedit/text/scrolling.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/util/screen/current_page.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Fixed tolerance = fixedOne / 16; // so much too high a text needs no bar

std::int64_t step(std::int64_t position, std::int64_t delta, std::int64_t maximum)
{
    constexpr double stepLength = 18000;
    return std::clamp<std::int64_t>(
        position + std::llround(static_cast<double>(delta) / stepLength), 0,
        std::max<std::int64_t>(maximum, 0));
}

Fixed toFixed(std::int64_t height)
{
    return static_cast<Fixed>(std::clamp<std::int64_t>(height, 0, INT32_MAX));
}

}

PeluTextScroller::PeluTextScroller(Axes scrolledAxes, PeluTextHandler& handler)
    : handler_(handler)
{
    updateViewRect();
    hasNoPixelInset = true;
    axes = scrolledAxes;
    usesOwnView = false;
}

void PeluTextScroller::updateViewRect()
{
    setViewRect(handler_.getBox());
}

std::int64_t PeluTextScroller::stepHorizontal(std::int64_t position, std::int64_t delta) const
{
    return step(position, delta, getHorizontalMaximum());
}

std::int64_t PeluTextScroller::stepVertical(std::int64_t position, std::int64_t delta) const
{
    return step(position, delta, getVerticalMaximum());
}

void PeluTextScroller::redrawArea(xqGfxEnv& env, const xqMeasureRect& rect, bool flag)
{
    handler_.invalidateTarget(&env, rect, flag);
}

xqMeasureRect PeluTextScroller::getScrollArea(xqGfxEnv&, const xqMeasureRect& view)
{
    return OffsetRect(handler_.getBox(), view.getTopLeft());
}

void ScrollToVerticalPosition(xqGfxScrollingObj& scroller, std::int64_t line, const xqGfxEnv& env)
{
    if (xqGfxScrollingEnv* view = scroller.findScrollingEnv(env))
        view->scrollToPositions(view->getHorizontalPosition(), line);
}

// The window

PeluTextScrollerWnd::PeluTextScrollerWnd(Orientation orientation, PeluTextEditCtrl& control)
    : xqGfxScroller(orientation)
    , control_(control)
{
    if (orientation == Orientation::vertical)
        createScrollBar();
}

PeluTextScrollerWnd::~PeluTextScrollerWnd() = default;

void PeluTextScrollerWnd::createScrollBar()
{
    const PageViewHolder holder{control_.getPageView(), control_.getPageNum(),
        PDModel.getCosDoc(control_.getContext().getFontService().getScratchDocument())};
    metrics_ = std::make_unique<CPDTEMetrics>(
        holder.pageView, control_.getFieldRect(), control_.getAnnotRotation());
    metrics_->addSubRect(placeBeside());
    bar_ = std::make_unique<PeluTextScroll>(holder, *metrics_, *this);
    bar_->setFillColor({ColorSpec::gray, {fixedOne}});
    bar_->setRegistered(true);
}

CPDTEMetrics::SubRect PeluTextScrollerWnd::placeBeside() const
{
    const FixedRect field = metrics_->getLocalRect();
    return {.x = field.right, .width = metrics_->getScrollBarWidth(), .height = field.top};
}

void PeluTextScrollerWnd::layoutBar()
{
    if (!bar_)
        return;
    bar_->releaseCaches(true);
    metrics_->setRect(control_.getFieldRect());
    metrics_->setSubRect(CPDTEMetrics::scrollBar, placeBeside());
}

DeviceRect PeluTextScrollerWnd::getBarRect() const
{
    const CurrentPage current{control_.getPageView(), control_.getPageNum()};
    return bar_ ? bar_->getBounds() : DeviceRect{};
}

void PeluTextScrollerWnd::drawBar(DrawContext context)
{
    if (isBarShown_)
        bar_->draw(context);
}

void PeluTextScrollerWnd::setBarBackground(HostImage picture)
{
    if (bar_)
        bar_->setBackgroundPicture(picture);
}

void PeluTextScrollerWnd::updateBarVisibility()
{
    const bool isNeeded = bar_ && textHeight() - tolerance > viewExtent();
    if (std::exchange(isBarShown_, isNeeded) && !isNeeded) {
        const DeviceRect bar = getBarRect();
        PeluView.invalidateRect(control_.getPageView(), &bar);
    }
}

Fixed PeluTextScrollerWnd::textHeight() const
{
    return std::max(MeasurementToFixed(control_.getTextHandler().getContentExtent(false).y1()), 0);
}

Fixed PeluTextScrollerWnd::heightOfLines(std::int64_t first, std::int64_t end) const
{
    const xqTextDisplay* display = control_.getTextHandler().getDisplay();
    if (!display || first < 0 || end <= first)
        return 0;
    return MeasurementToFixed(
        display->getLinesExtent(static_cast<std::size_t>(first), static_cast<std::size_t>(end)));
}

Fixed PeluTextScrollerWnd::viewExtent() const
{
    const FixedRect box = control_.getTextBox();
    const Fixed height = control_.getAnnotRotation() % 180 == 0 ? heightOf(box) : widthOf(box);
    return toFixed(std::int64_t{height} + extraHeight_);
}

// The first of those at the end that the view shows whole; the last line when it is higher itself.
std::int64_t PeluTextScrollerWnd::lastTopLine() const
{
    const Fixed view = viewExtent();
    std::int64_t line = lastLine_;
    while (line > firstLine_ && heightOfLines(line - 1, lastLine_ + 1) <= view)
        --line;
    return line;
}

Fixed PeluTextScrollerWnd::contentExtent() const
{
    const Fixed height = textHeight(), view = viewExtent();
    if (height - tolerance <= view)
        return height;
    const Fixed lastPage = std::min(heightOfLines(lastTopLine(), lastLine_ + 1), view);
    return toFixed(std::int64_t{height} + view - lastPage);
}

bool PeluTextScrollerWnd::canScrollDown(std::int64_t line) const
{
    return heightOfLines(line, lastLine_ + 1) > viewExtent();
}

void PeluTextScrollerWnd::scrollToLine(std::int64_t line)
{
    control_.hideCaret();
    if (xqGfxScrollingEnv* view = getRecord())
        view->scrollToPositions(0, line);
    control_.refreshAfterUndo();
    control_.showCaret();
}

bool PeluTextScrollerWnd::setPosition(std::int64_t topLine)
{
    if (std::exchange(topLine_, topLine) != topLine && bar_)
        bar_->setTopOffset(heightOfLines(0, topLine));
    return true;
}

bool PeluTextScrollerWnd::setRange(std::int64_t firstLine, std::int64_t lastLine)
{
    firstLine_ = firstLine;
    lastLine_ = lastLine;
    updateBarVisibility();
    return true;
}

// The bar

PeluTextScroll::PeluTextScroll(
    const PageViewHolder& holder, const CPDTEMetrics& metrics, PeluTextScrollerWnd& window)
    : CPDTEScrollBar(holder, metrics)
    , window_(window)
{
}

bool PeluTextScroll::isVisible() const
{
    return window_.isBarShown();
}

float PeluTextScroll::getVisibleRatio() const
{
    return static_cast<float>(window_.viewExtent())
        / static_cast<float>(std::max(window_.contentExtent(), 1));
}

double PeluTextScroll::getRange() const
{
    return std::max(double{0} + window_.contentExtent() - window_.viewExtent(), 0.0);
}

void PeluTextScroll::setThumbPosition(Fixed offset)
{
    const double range = getRange();
    setThumbFraction(range > 0 ? static_cast<float>(offset / range) : 0);
}

void PeluTextScroll::thumbDragged(float fraction)
{
    scrollTo(static_cast<Fixed>(getRange() * std::clamp(fraction, 0.f, 1.f)), fraction >= 1);
}

void PeluTextScroll::setTopOffset(Fixed offset)
{
    if (isInSetValue_)
        return;
    lastValue_ = offset;
    setThumbPosition(offset);
}

void PeluTextScroll::draw(DrawContext context)
{
    // The same place is another part of a text that has grown.
    if (const Fixed extent = window_.contentExtent(); std::exchange(drawnExtent_, extent) != extent)
        setThumbPosition(lastValue_);
    CPDTEScrollBar::draw(context);
}

void PeluTextScroll::lineUp()
{
    if (window_.topLine_ > window_.firstLine_)
        window_.scrollToLine(window_.topLine_ - 1);
}

void PeluTextScroll::lineDown()
{
    if (window_.canScrollDown(window_.topLine_))
        window_.scrollToLine(window_.topLine_ + 1);
}

void PeluTextScroll::pageUp()
{
    const std::int64_t top = window_.topLine_;
    if (top <= 0)
        return;
    const Fixed view = window_.viewExtent();
    std::int64_t target = top - 1;
    while (target > 0 && window_.heightOfLines(target, top + 1) < view)
        --target;
    const Fixed excess = window_.heightOfLines(target, top + 1) - view;
    window_.scrollToLine(target + (top - target >= 2 && excess > window_.heightOfLine(top) / 2));
}

void PeluTextScroll::pageDown()
{
    const std::int64_t top = window_.topLine_;
    if (!window_.canScrollDown(top))
        return;
    const Fixed view = window_.viewExtent();
    std::int64_t target = top;
    for (; target <= window_.lastLine_; ++target) {
        if (const Fixed excess = window_.heightOfLines(top, target + 1) - view; excess >= 0) {
            target -= target - top >= 2 && excess > window_.heightOfLine(target) / 2;
            break;
        }
        if (!window_.canScrollDown(target + 1)) {
            ++target;
            break;
        }
    }
    window_.scrollToLine(std::max(target, top + 1));
}

// The top line stays for as long as the offset lies in it.
std::int64_t PeluTextScroll::findLineAt(Fixed offset) const
{
    std::int64_t line = window_.topLine_;
    while (line > 0 && window_.heightOfLines(0, line) > offset)
        --line;
    while (line < window_.lastLine_ && window_.heightOfLines(0, line + 1) < offset)
        ++line;
    return line;
}

void PeluTextScroll::scrollTo(Fixed offset, bool toEnd)
{
    if (std::exchange(lastValue_, offset) == offset)
        return;
    setThumbPosition(offset);
    const std::int64_t target = toEnd ? window_.lastTopLine() : findLineAt(offset);
    if (target == window_.topLine_)
        return window_.control_.redrawScrollBar();
    isInSetValue_ = true;
    const AtEnd reset([this] { isInSetValue_ = false; });
    window_.scrollToLine(target);
}
