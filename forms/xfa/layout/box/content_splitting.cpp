/*
 * Finds the place where a text can be cut, divides the box there and gives each piece its share of
 * text, caption and height. Callers ask getSplitHeight for a height and pass it to split, or they
 * take canTextEndAbove and then splitBelowText; both ways end in splitAt. That one turns the box
 * itself into the upper piece and returns a new lower one. Heights come in from the top of the
 * box, while cuts and pieces are in the space of the laid-out text: subtract the content's top and
 * add the top of the shown part to get from one to the other.
 */
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/containers/container.h"

#include <algorithm>

// A text that goes on in another content area is cut between two lines. Its pieces share one
// laid-out text, and each knows which part of it to show.
namespace {

using Cut = XFABoxModelContentImpl::Cut;

// At the top of the last line at the latest: something is to be left below.
Cut findCut(const xqTextDisplay& display, const xqMeasurement& offset)
{
    Cut cut;
    std::size_t line = 0;
    cut.y = display.findLineAtOffset(offset, cut.position, cut.isAfterMark, false, line);
    return cut;
}

xqMeasurement lineHeightAt(const xqTextDisplay& display, const xqTextPosnBase& position)
{
    // The height of the caret stands for that of its line. Without a caret it is zero, and then
    // the checks for room don't hold up a cut.
    xqMeasureRect caret;
    return display.getCaretRect(position, caret, true) ? caret.getHeight() : xqMeasurement();
}

bool endsAbove(const xqTextDisplay& display, const xqTextPosnBase& end, const xqMeasurement& offset)
{
    xqMeasureRect caret;
    // A line whose bottom is exactly at the offset still counts as above it. Without a caret the
    // answer is no.
    return display.getCaretRect(end, caret, true) && caret.y1() <= offset;
}

}

// The page's end cuts no field of a fixed height above its first line, which may stand at its
// bottom: the blank part would look as if nobody had filled it in.
bool XFABoxModelContentImpl::isAboveText(const xqMeasurement& y) const
{
    // A box that a table's row has stretched has a fixed range, too, but its container can still
    // grow, so it doesn't count as fixed here.
    const bool isFixed = !heightRange_.isGrowable
        && !castObject<XFAContainerImpl>(getFormNode())->isHeightGrowable();
    xqMeasureRect caret;
    return isFixed && !piece_ && display_->getDisplay().getCaretRect(positions_->start, caret, true)
        && caret.y1() > y;
}

xqMeasureRect XFABoxModelContentImpl::getShownRect() const
{
    // An uncut object shows its text from 0,0 on, in the size of the content.
    const xqMeasureRect content = getContentRect();
    return piece_.value_or(xqMeasureRect({}, {}, content.getWidth(), content.getHeight()));
}

std::pair<xqRef<XFAOMRADisplayImpl>, xqMeasureRect> XFABoxModelContentImpl::getShownLines()
{
    ensureText();
    // The display is returned even when the piece has no text of its own, as its start and end are
    // the same then. Just the rectangle is empty.
    const bool isEmpty = !display_ || (positions_ && positions_->start.isAt(positions_->end));
    return {display_, isEmpty ? xqMeasureRect() : getShownRect()};
}

std::pair<xqMeasurement, xqMeasurement> XFABoxModelContentImpl::getLinesOfPiece()
{
    // The text's extent is clipped to the shown part. With lines from 10 to 90 and a piece that
    // shows 40 to 100, they begin at 40 - 40 = 0 and end at 90 - 40 = 50.
    const xqMeasureRect shown = getShownRect();
    const xqMeasureRect text
        = display_ ? display_->getDisplay().getTextRect(false) : xqMeasureRect();
    return {
        std::max(text.y0(), shown.y0()) - shown.y0(), std::min(text.y1(), shown.y1()) - shown.y0()};
}

bool XFABoxModelContentImpl::isTextAbove(const xqMeasurement& height)
{
    // A caption under the text has to fit above the cut as well, so its height is taken off first.
    const xqMeasurement offset = height - getContentRect().y0() - getHeightBelowText();
    if (isRotated() || offset <= xqMeasurement())
        return false;
    ensureText();
    return display_
        && endsAbove(display_->getDisplay(), positions_->end, offset + getShownRect().y0());
}

xqMeasurement XFABoxModelContentImpl::getSplitHeight(const xqMeasurement& height)
{
    const xqMeasureRect content = getContentRect();
    if (height <= xqMeasurement() || height > height_ || height < content.y0() || isRotated())
        return {};
    // Margins and a caption below the content aren't cut. A height among them moves up to the
    // content's end, from where split takes the last line along.
    if (height > content.y1())
        return content.y1();
    ensureText();
    if (!display_)
        return {};
    const xqTextDisplay* const display = &display_->getDisplay();
    const xqMeasureRect shown = getShownRect();
    const xqMeasurement offset = height - content.y0() + shown.y0();
    xqMeasurement y = findCut(*display, offset).y;
    // The last line needs room below the cut, and the first one above it.
    if (const xqMeasurement last = lineHeightAt(*display, positions_->end); last > shown.y1() - y)
        y = findCut(*display, y - last).y;
    // There is no place if the first line wouldn't fit above the cut, if nothing would be left
    // above it, or if a fixed field would show just its blank part.
    if (lineHeightAt(*display, positions_->start) > y - shown.y0() || y <= shown.y0()
        || isAboveText(y))
        return {};
    return y + content.y0() - shown.y0();
}

XFABoxModel XFABoxModelContentImpl::split(const xqMeasurement& height, bool isForced)
{
    const xqMeasureRect content = getContentRect();
    // Unlike in getSplitHeight, the full height is refused, too, as nothing would be left for the
    // lower piece.
    if (isRotated() || height <= xqMeasurement() || height >= height_ || height < content.y0())
        return {};
    ensureText();
    if (!display_)
        return {};
    const xqTextDisplay* const display = &display_->getDisplay();
    const xqMeasureRect shown = getShownRect();
    // A caption below the text isn't cut. It takes the last line along.
    const xqMeasurement offset = std::min(height, content.y1()) - content.y0() + shown.y0();
    Cut cut = findCut(*display, offset);
    // A forced cut may leave less than a line on either side. It still has to lie within the shown
    // part, which is checked for both kinds.
    if (!isForced) {
        const xqTextPosn& last = env_.splitsTextAsBefore() ? cut.position : positions_->end;
        // If 60 is the end of the shown part, a cut at 48 leaves 12. For a line of 14 that is too
        // little, and with an offset of 50 the search starts again at 50 - 14 = 36.
        if (const xqMeasurement below = lineHeightAt(*display, last); below > shown.y1() - cut.y)
            cut = findCut(*display, offset - below);
        if (lineHeightAt(*display, positions_->start) > cut.y - shown.y0() || isAboveText(cut.y))
            return {};
    }
    if (cut.y < shown.y0() || cut.y > shown.y1())
        return {};
    return splitAt(cut);
}

bool XFABoxModelContentImpl::canTextEndAbove(const xqMeasurement& height)
{
    // The second condition is for text that is aligned lower down. In a cell of 100pt, 24pt of
    // text at the bottom end below a cut at 40, but they fit above it once they are aligned there.
    return isTextAbove(height)
        || (!piece_ && display_ && !isRotated()
            && display_->getDisplay().getTextRect(false).getHeight()
                <= height - getContentRect().y0() - getHeightBelowText());
}

// Of a caption that belongs to the text's end.
xqMeasurement XFABoxModelContentImpl::getHeightBelowText() const
{
    return hasCaption_ && caption_->placement == XFAPlacement::bottom
        ? captionRect_.getHeight() + settings().captionMargin.getHeight()
        : xqMeasurement();
}

XFABoxModel XFABoxModelContentImpl::splitBelowText(const xqMeasurement& height)
{
    const xqMeasureRect shown = getShownRect();
    const xqMeasurement offset = height - getContentRect().y0() - getHeightBelowText() + shown.y0();
    // The region gets the height of the upper part, so the text is aligned within that. For a
    // piece this must not happen: the display is shared, and the lines of the others would move.
    if (!piece_)
        display_->getRegion().setFixedSize(shown.getWidth(), offset);
    // Cutting at the text's end leaves the lower piece with the same start and end, which means
    // without text.
    return splitAt({std::min(offset, shown.y1()), positions_->end});
}

XFABoxModel XFABoxModelContentImpl::splitAt(const Cut& cut)
{
    const xqMeasurement contentTop = getContentRect().y0();
    xqMeasureRect shown = getShownRect();
    // A row has made it as high as its highest cell. What is left may be less.
    const bool isStretched = !heightRange_.isGrowable
        && castObject<XFAContainerImpl>(getFormNode())->isHeightGrowable();
    if (isStretched) {
        xqMeasureRect caret;
        display_->getDisplay().getCaretRect(positions_->end, caret, true);
        const xqMeasurement least = ReadXFASizeRange(*getFormNode(), false, true).minimum
            - settings().margin.getHeight() - settings().widgetMargin.getHeight();
        // If the row has stretched the cell to 100, the cut is at 24, the text ends at 60 and the
        // template's minimum comes to 30, the lower piece shows 24 to 60 and not 24 to 100.
        const xqMeasurement bottom = std::max({cut.y, caret.y1(), least});
        shown.setHeight(std::min(shown.y1(), bottom) - shown.y0());
    }
    const bool wasGrowable = heightRange_.isGrowable || isStretched;
    auto lower = makeRef<XFABoxModelContentImpl>(env_);
    lower->adoptPiece(*this);
    lower->display_ = display_;
    lower->hasPageBreak_ = hasPageBreak_;
    // The lower piece needs the old end, so this has to come before the upper one's end moves to
    // the cut.
    lower->positions_ = std::make_unique<Positions>(Positions{cut.position, positions_->end});
    lower->piece_ = xqMeasureRect(shown.x0(), cut.y, shown.x1(), shown.y1());
    piece_ = xqMeasureRect(shown.x0(), shown.y0(), shown.x1(), cut.y);
    positions_->end = cut.position;
    // The lower piece starts behind the paragraph's mark, and the upper one now ends before it.
    if (cut.isAfterMark)
        positions_->end.prev();

    if (hasCaption_)
        splitCaption(*lower, cut.y + contentTop - shown.y0());
    // Placing the upper piece changes its height, and the lower one gets what remains: of 80pt, 30
    // if the upper piece takes 50. So the whole is kept beforehand.
    const xqMeasurement whole = height_, width = width_;
    lower->clearMargins(true, false);
    clearMargins(false, true);
    heightRange_.set({}, {MeasureUnit::inch, -1});
    place();
    lower->widthRange_.fix(width);
    lower->heightRange_.fix(std::max(xqMeasurement(), whole - height_));
    // What could grow before the cut still can, in both pieces. Otherwise both heights are fixed,
    // so that they add up to the old one.
    if (wasGrowable)
        lower->heightRange_.set({}, {MeasureUnit::inch, -1});
    else
        heightRange_.fix(height_);
    lower->place();
    return lower.get();
}

// One above stays there, one below is where the text ends, and one beside it stands in the first
// part, as far as it has room there.
void XFABoxModelContentImpl::splitCaption(
    XFABoxModelContentImpl& lower, const xqMeasurement& height)
{
    const XFAPlacement placement = caption_->placement;
    const bool hasTextEnded = lower.positions_->start.isAt(lower.positions_->end);
    if (placement == XFAPlacement::top || (placement == XFAPlacement::bottom && hasTextEnded))
        return;
    lower.hasCaption_ = true;
    // The copy is made before the end moves, so it keeps the end of the whole caption. Below, just
    // its start and its piece are set.
    lower.caption_ = std::make_unique<XFABoxCaption>(*caption_);
    if (placement == XFAPlacement::bottom) {
        hasCaption_ = false;
        return;
    }
    // The first cut aligns the caption within the upper part, but gives it no less than the height
    // of its text. Later cuts leave the region alone, as the pieces above show lines from it.
    if (!caption_->piece)
        caption_->display->getRegion().setFixedSize(captionRect_.getWidth(),
            std::max(height - captionRect_.y0(),
                caption_->display->getDisplay().getTextRect(false).getHeight()));
    const xqMeasureRect shown = caption_->piece.value_or(
        xqMeasureRect({}, {}, captionRect_.getWidth(), captionRect_.getHeight()));
    const xqTextDisplay& display = caption_->display->getDisplay();
    const xqMeasurement offset = height - captionRect_.y0() + shown.y0();
    // Once the caption's text has ended, the cut needs no gap between lines, and the lower piece
    // has an empty part of it.
    Cut cut = endsAbove(display, caption_->end, offset) ? Cut{offset, caption_->end}
                                                        : findCut(display, offset);
    // The cut comes from the text beside it and may lie outside the caption, whose pieces must not
    // get a negative height.
    cut.y = std::clamp(cut.y, shown.y0(), shown.y1());
    lower.caption_->piece = xqMeasureRect(shown.x0(), cut.y, shown.x1(), shown.y1());
    lower.caption_->start = cut.position;
    caption_->piece = xqMeasureRect(shown.x0(), shown.y0(), shown.x1(), cut.y);
    caption_->end = cut.position;
    if (cut.isAfterMark)
        caption_->end.prev();
}
