/*
 * Divides a widget's frame between its caption and its content. The caption is measured first, the
 * frame inside the margins is then cut at that length, and the two parts become captionRect_ and
 * contentRect_. width_ has to be set before, since the caption is wrapped to it.
 */
#include "forms/xfa/layout/box/widgets/widget_box.h"

bool XFABoxModelWidgetImpl::isCaptionStacked() const
{
    return hasCaption_
        && (caption_->placement == XFAPlacement::top
            || caption_->placement == XFAPlacement::bottom);
}

auto XFABoxModelWidgetImpl::measureSide(const XFASizeRange& frameWidth) -> TextSize
{
    if (!hasCaption_)
        return {};
    const auto& reserve = caption_->reserve;
    // Beside the content a reserve is the width to wrap at; stacked, it is a height and the text
    // has the frame's width. With a reserve of 30 beside, text that needs 22 still counts as 30
    // wide.
    const bool isReservedBeside = reserve && !isCaptionStacked();
    TextSize text = measureCaption({{},
        isReservedBeside ? *reserve : frameWidth.lessen(settings().margin.getWidth()).getLimit(),
        {}, XFASizeRange::none});
    if (reserve)
        (isReservedBeside ? text.width : text.height) = *reserve;
    return text;
}

auto XFABoxModelWidgetImpl::cutFrame(const xqMeasurement& forCaption) const -> Sides
{
    const xqMeasureRect frame = settings().margin.inset(getFrame());
    Sides sides{frame, frame};
    const auto cutDown = [&](const xqMeasurement& at, xqMeasureRect& upper, xqMeasureRect& lower) {
        // A caption can't take more than the frame: in one from 0 to 50, a left caption of 70 is
        // cut at 50, and the content is left with no width.
        const xqMeasurement edge = std::clamp(at, frame.y0(), frame.y1());
        upper.setVerticalRange(frame.y0(), edge);
        lower.setVerticalRange(edge, frame.y1());
    };
    const auto cutAcross = [&](const xqMeasurement& at, xqMeasureRect& left, xqMeasureRect& right) {
        const xqMeasurement edge = std::clamp(at, frame.x0(), frame.x1());
        left.setHorizontalRange(frame.x0(), edge);
        right.setHorizontalRange(edge, frame.x1());
    };
    // No caption is treated as one at the left; measured as zero, it leaves the content the whole
    // frame.
    switch (hasCaption_ ? caption_->placement : XFAPlacement::left) {
    case XFAPlacement::top:
        cutDown(frame.y0() + forCaption, sides.caption, sides.content);
        break;
    case XFAPlacement::bottom:
        cutDown(frame.y1() - forCaption, sides.content, sides.caption);
        break;
    case XFAPlacement::right:
        cutAcross(frame.x1() - forCaption, sides.content, sides.caption);
        break;
    default:
        cutAcross(frame.x0() + forCaption, sides.caption, sides.content);
    }
    return sides;
}

void XFABoxModelWidgetImpl::placeInFrame(const TextSize& caption)
{
    const Sides sides = cutFrame(isCaptionStacked() ? caption.height : caption.width);
    captionRect_ = hasCaption_ ? sides.caption : xqMeasureRect();
    contentRect_ = sides.content;
    if (hasCaption_)
        fitCaptionToRect();
}

void XFABoxModelWidgetImpl::placeInFrame()
{
    XFASizeRange width;
    width.fix(width_);
    placeInFrame(measureSide(width));
    // The overload with a given caption size leaves this step to its caller.
    limitCaptionToRect();
}

void XFABoxModelWidgetImpl::limitCaptionToRect()
{
    if (!hasCaption_)
        return;
    xqTextRegion& region = caption_->display->getRegion();
    region.setWidth(captionRect_.getWidth());
    region.setHeight(captionRect_.getHeight());
}
