#include "forms/xfa/layout/box/widgets/symbol_box.h"

void XFABoxModelSymbolImpl::prepare()
{
    XFABoxModelWidgetImpl::prepare();
    statedWidth_ = width_;
    statedHeight_ = height_;
}

bool XFABoxModelSymbolImpl::isLarger() const
{
    constexpr xqMeasurement barelySeen(MeasureUnit::point, 1000);
    const auto isOver = [&](const xqMeasurement& size, const xqMeasurement& stated) {
        return stated != xqMeasurement() && size - stated > barelySeen;
    };
    return isOver(width_, statedWidth_) || isOver(height_, statedHeight_);
}

// The side that isn't given begins as it was stated: what an earlier symbol or an earlier row of a
// table has made of it doesn't count.
void XFABoxModelSymbolImpl::resizeWidth(const xqMeasurement& width)
{
    resize(width, statedHeight_);
}

void XFABoxModelSymbolImpl::resizeHeight(const xqMeasurement& height)
{
    resize(statedWidth_, height);
}

// At the left or right it is as wide as the stated width lets it be. If it became wider with the
// box, it would take the symbol's room again, and the box would grow each time.
auto XFABoxModelSymbolImpl::measureSteadyCaption() -> TextSize
{
    XFASizeRange frameWidth;
    frameWidth.fix(isCaptionStacked() ? width_ : statedWidth_);
    return measureSide(frameWidth);
}

void XFABoxModelSymbolImpl::placeBesideCaption()
{
    placeInFrame(measureSteadyCaption());
    limitCaptionToRect();
}

void XFABoxModelSymbolImpl::growToSymbol(const TextSize& symbol)
{
    if (symbol.width == xqMeasurement())
        return;
    xqMeasurement width = symbol.width + settings().margin.getWidth();
    xqMeasurement height = symbol.height + settings().margin.getHeight();
    if (hasCaption_ && !isCaptionStacked())
        width += measureSteadyCaption().width;
    width_ = std::max(width_, width);
    if (isCaptionStacked()) // which may need fewer lines now
        height += measureSteadyCaption().height;
    height_ = std::max(height_, height);
    placeBesideCaption();
}
