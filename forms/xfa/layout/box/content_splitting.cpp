#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/environment/layout_env.h"

// A text that goes on in another content area is cut between two lines. Its pieces share one
// laid-out text, and each knows which part of it to show.
namespace {

struct Cut {
    xqMeasurement y; // in the display's space
    xqTextPosn position; // what comes below it
    bool isAfterMark = false; // of a paragraph, which no piece shows
};

Cut findCut(const xqTextDisplay& display, const xqMeasurement& offset)
{
    Cut cut;
    std::size_t line = 0;
    cut.y = display.findLineAtOffset(offset, cut.position, cut.isAfterMark, false, line);
    return cut;
}

xqMeasurement lineHeightAt(const xqTextDisplay& display, const xqTextPosnBase& position)
{
    xqMeasureRect caret;
    return display.getCaretRect(position, caret, true) ? caret.getHeight() : xqMeasurement();
}

}

xqMeasurement XFABoxModelContentImpl::getSplitHeight(const xqMeasurement& height)
{
    const xqMeasureRect content = getContentRect();
    if (height <= xqMeasurement() || height > height_ || height < content.y0() || isRotated())
        return {};
    if (height > content.y1())
        return content.y1();
    xqTextDisplay* display = getTextDisplay();
    if (!display)
        return {};
    const xqMeasureRect shown
        = piece_.value_or(xqMeasureRect({}, {}, content.getWidth(), content.getHeight()));
    const xqMeasurement offset = height - content.y0() + shown.y0();
    xqMeasurement y = findCut(*display, offset).y;
    // The last line needs room below the cut, and the first one above it.
    if (const xqMeasurement last = lineHeightAt(*display, positions_->end); last > shown.y1() - y)
        y = findCut(*display, y - last).y;
    if (lineHeightAt(*display, positions_->start) > y - shown.y0() || y <= shown.y0())
        return {};
    return y + content.y0() - shown.y0();
}

XFABoxModel XFABoxModelContentImpl::split(const xqMeasurement& height, bool isForced)
{
    const xqMeasureRect content = getContentRect();
    xqTextDisplay* display = getTextDisplay();
    if (isRotated() || !display || height <= xqMeasurement() || height >= height_
        || height < content.y0() || height > content.y1())
        return {};
    const xqMeasureRect shown
        = piece_.value_or(xqMeasureRect({}, {}, content.getWidth(), content.getHeight()));
    const xqMeasurement offset = height - content.y0() + shown.y0();
    Cut cut = findCut(*display, offset);
    if (!isForced) {
        const xqTextPosn& last = env_.splitsTextAsBefore() ? cut.position : positions_->end;
        if (const xqMeasurement below = lineHeightAt(*display, last); below > shown.y1() - cut.y)
            cut = findCut(*display, offset - below);
        if (lineHeightAt(*display, positions_->start) > cut.y - shown.y0())
            return {};
    }
    if (cut.y < shown.y0() || cut.y > shown.y1())
        return {};

    auto lower = makeRef<XFABoxModelContentImpl>(env_);
    lower->adoptPiece(*this);
    lower->display_ = display_;
    lower->positions_ = std::make_unique<Positions>(Positions{cut.position, positions_->end});
    lower->piece_ = xqMeasureRect(shown.x0(), cut.y, shown.x1(), shown.y1());
    piece_ = xqMeasureRect(shown.x0(), shown.y0(), shown.x1(), cut.y);
    positions_->end = cut.position;
    if (cut.isAfterMark)
        positions_->end.prev();

    if (hasCaption_)
        splitCaption(*lower, cut.y + content.y0() - shown.y0());
    const bool wasGrowable = heightRange_.isGrowable;
    const xqMeasurement whole = height_, width = width_;
    lower->clearMargins(true, false);
    clearMargins(false, true);
    heightRange_.set({}, {MeasureUnit::inch, -1});
    place();
    lower->widthRange_.fix(width);
    lower->heightRange_.fix(std::max(xqMeasurement(), whole - height_));
    if (wasGrowable)
        lower->heightRange_.set({}, {MeasureUnit::inch, -1});
    else
        heightRange_.fix(height_);
    lower->place();
    return lower.get();
}

// One above stays there, one below goes down, and one beside it is cut at the same height.
void XFABoxModelContentImpl::splitCaption(
    XFABoxModelContentImpl& lower, const xqMeasurement& height)
{
    const XFAPlacement placement = caption_->placement;
    if (placement == XFAPlacement::top)
        return;
    lower.hasCaption_ = true;
    lower.caption_ = std::make_unique<XFABoxCaption>(*caption_);
    if (placement == XFAPlacement::bottom) {
        hasCaption_ = false;
        return;
    }
    const xqMeasureRect shown = caption_->piece.value_or(
        xqMeasureRect({}, {}, captionRect_.getWidth(), captionRect_.getHeight()));
    Cut cut = findCut(caption_->display->getDisplay(), height - captionRect_.y0() + shown.y0());
    cut.y = std::clamp(cut.y, shown.y0(), shown.y1());
    lower.caption_->piece = xqMeasureRect(shown.x0(), cut.y, shown.x1(), shown.y1());
    lower.caption_->start = cut.position;
    caption_->piece = xqMeasureRect(shown.x0(), shown.y0(), shown.x1(), cut.y);
    caption_->end = cut.position;
    if (cut.isAfterMark)
        caption_->end.prev();
}
