/*
 * Fits a push button to its caption: a growable side becomes the caption's clamped length plus the
 * margins of box and caption, and a side that can't grow takes its range's maximum.
 */
#include "forms/xfa/layout/box/widgets/button_box.h"

void XFABoxModelButtonImpl::place()
{
    const XFAInsets& margin = settings().margin;
    const XFAInsets& around = settings().captionMargin;
    const xqMeasurement acrossLess = margin.getWidth() + around.getWidth();
    const xqMeasurement downLess = margin.getHeight() + around.getHeight();
    if (!hasCaption_) {
        width_ = widthRange_.minimum;
        height_ = heightRange_.minimum;
        return;
    }
    const XFASizeRange width = widthRange_.lessen(acrossLess);
    const XFASizeRange height = heightRange_.lessen(downLess);
    // Both margins are already off these ranges, so they are added back once at the end: a caption
    // 40 wide with 6 of margins gives a growable width of 46.
    const TextSize text
        = measureCaption({width.minimum, width.getLimit(), height.minimum, height.getLimit()});
    const xqMeasurement x = margin.left + around.left;
    const xqMeasurement y = margin.top + around.top;
    captionRect_ = {x, y, x + width.clamp(text.width), y + height.clamp(text.height)};
    fitCaptionToRect();
    width_ = widthRange_.isGrowable ? captionRect_.getWidth() + acrossLess : widthRange_.maximum;
    height_ = heightRange_.isGrowable ? captionRect_.getHeight() + downLess : heightRange_.maximum;
}

void XFABoxModelButtonImpl::relayoutGrowable(bool)
{
    if (widthRange_.isGrowable || heightRange_.isGrowable)
        place();
}
