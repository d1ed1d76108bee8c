#include "forms/xfa/layout/box/widgets/excl_group_box.h"

// A side that grows is as long as the caption needs, until the members are laid out.
void XFABoxModelExclGroupImpl::place()
{
    if (!widthRange_.isGrowable && !heightRange_.isGrowable) {
        placeInFrame();
        return;
    }
    const TextSize caption = measureSide(widthRange_);
    if (widthRange_.isGrowable)
        width_ = settings().margin.getWidth() + caption.width;
    if (heightRange_.isGrowable)
        height_ = settings().margin.getHeight() + caption.height;
    placeInFrame(caption);
}

void XFABoxModelExclGroupImpl::setContentSize(
    const xqMeasurement& width, const xqMeasurement& height)
{
    const TextSize caption = measureSide(widthRange_);
    const bool isStacked = isCaptionStacked();
    width_ = settings().margin.getWidth() + width + (isStacked ? xqMeasurement() : caption.width);
    height_
        = settings().margin.getHeight() + height + (isStacked ? caption.height : xqMeasurement());
    placeInFrame(caption);
}

// The members decide on the height, and have done so.
void XFABoxModelExclGroupImpl::resizeWidth(const xqMeasurement& width)
{
    if (width == width_)
        return;
    width_ = width;
    widthRange_.fix(width);
    placeInFrame();
}
