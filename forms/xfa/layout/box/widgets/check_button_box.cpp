/*
 * Lays out a square for a mark beside, above or below its caption, and draws the mark in it. The
 * caption, the mark's size and its alignment are read first; then the growable sides are worked
 * out, width before height, and the frame is split between caption and mark. A size given from
 * outside skips the measuring and goes straight to the split. Drawing turns the mark into one
 * letter of a symbol font, centred in the content rectangle, so it relies on a finished placement.
 */
#include "forms/xfa/layout/box/widgets/check_button_box.h"

#include "forms/xfa/config/fonts/font_appearance.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/content/value.h"

namespace {

// A letter of the fonts that have such marks.
const char* letterOf(XFAMark mark)
{
    // Any mark without a case of its own becomes the circle, so there is a letter for each value;
    // drawContent() reads the first character without a check.
    switch (mark) {
    case XFAMark::check:
        return "4";
    case XFAMark::cross:
        return "6";
    case XFAMark::diamond:
        return "u";
    case XFAMark::square:
        return "n";
    case XFAMark::star:
        return "H";
    default:
        return "l"; // a circle
    }
}

// Of a mark in a line that stands in the middle. Fonts leave any room above their marks.
xqMeasurement findDistanceBelowMiddle(const xqFontInstance& font, char letter)
{
    const auto glyph = font.getGlyphID(static_cast<unsigned char>(letter));
    const auto box = glyph ? font.getGlyphBox(*glyph) : std::nullopt;
    // A font without this glyph, or without a box for it, gives zero, and the mark stays where the
    // line puts it.
    if (!box)
        return {};
    const double middle = (double{box->y0} + box->y1) / 2; // from the base line
    return (font.getAscent() - font.getDescent()) / 2
        + xqMeasurement(MeasureUnit::point, static_cast<std::int64_t>(middle * 1000));
}

// Vertical and horizontal alignment are both reduced to this, so that alignMark() can serve either
// axis.
enum class Place { first, centre, last };

Place placeOf(XFAVAlign align)
{
    return align == XFAVAlign::top   ? Place::first
        : align == XFAVAlign::bottom ? Place::last
                                     : Place::centre;
}

Place placeOf(XFAHAlign align)
{
    return align == XFAHAlign::left ? Place::first
        : align == XFAHAlign::right ? Place::last
                                    : Place::centre;
}

// Where a mark of that length begins.
xqMeasurement alignMark(
    Place place, const xqMeasurement& from, const xqMeasurement& to, const xqMeasurement& length)
{
    // A length of 8 between 10 and 50 begins at 10, 42 or 26. Nothing is clamped: a centred mark
    // of 14 in a room from 0 to 10 begins at -2 and sticks out equally at both ends.
    switch (place) {
    case Place::first:
        return from;
    case Place::last:
        return to - length;
    default:
        return from + (to - from) / 2 - length / 2;
    }
}

}

void XFABoxModelChkBttnImpl::prepare()
{
    readCaption();
    XFANodeImpl* widget = PeekXFAWidget(*getFormNode());
    markSize_ = {MeasureUnit::inch, 10'000};
    // A negative size in the form counts as zero.
    if (widget && widget->getTag() == XFATag::checkButton)
        markSize_
            = std::max(xqMeasurement(), GetXFABoxLength(widget->getMeasurement(XFATag::size)));
    // Without a para the alignments keep their values, which are middle and center from
    // construction.
    if (XFANodeImpl* para = FindXFAStyle(*getFormNode(), XFATag::para)) {
        markVAlign_ = para->getEnum<XFAVAlign>(XFATag::vAlign);
        markHAlign_ = para->getEnum<XFAHAlign>(XFATag::hAlign);
    }
}

auto XFABoxModelChkBttnImpl::measureLabel(const XFASizeRange& frameWidth) -> TextSize
{
    if (!hasCaption_)
        return {};
    const XFAInsets& around = settings().captionMargin;
    const auto& reserve = caption_->reserve;
    const bool isStacked = isCaptionStacked();
    // Beside the caption the mark takes its share of the width before the text is wrapped. In a
    // frame of 100 with margins of 4 and a mark of 10, the label has 86 there, but 96 when
    // stacked.
    XFASizeRange room = frameWidth.lessen(
        settings().margin.getWidth() + (isStacked ? xqMeasurement() : markSize_));
    // Older forms measure what stands beside the mark as if it had no reserve.
    if (reserve && !isStacked
        && !getFormNode()->hasCompatibilityFlag(XFACompatibilityFlag::v30Layout))
        room.fix(*reserve);
    // Just the width is limited, so the height that comes back is what the wrapped lines need.
    const TextSize text
        = measureCaption({{}, room.lessen(around.getWidth()).getLimit(), {}, XFASizeRange::none});
    TextSize label{text.width + around.getWidth(), text.height + around.getHeight()};
    // A reserve replaces the measured length together with the caption's margins, and isn't added
    // to them. It counts along the axis on which caption and mark share the frame; the other
    // length stays as measured.
    if (reserve)
        (isStacked ? label.height : label.width) = *reserve;
    return label;
}

void XFABoxModelChkBttnImpl::place()
{
    const XFAInsets& margin = settings().margin;
    const bool isStacked = isCaptionStacked();
    // The width comes first because the label's height depends on where its lines wrap. Lengths
    // add up along the shared axis, and the larger one counts on the other: a label of 30 by 12
    // and a mark of 10 need 40 by 12 side by side, and 30 by 22 stacked, before margins. A side
    // that can't grow keeps its value.
    if (widthRange_.isGrowable) {
        const xqMeasurement label = measureLabel(widthRange_).width;
        width_ = widthRange_.clamp(
            margin.getWidth() + (isStacked ? std::max(label, markSize_) : label + markSize_));
    }
    if (heightRange_.isGrowable) {
        XFASizeRange width;
        width.fix(width_);
        const xqMeasurement label = measureLabel(width).height;
        height_ = heightRange_.clamp(
            margin.getHeight() + (isStacked ? label + markSize_ : std::max(label, markSize_)));
    }
    placeMark();
}

// The caption has its reserve, or all that the mark leaves. Without a caption, the mark has all.
void XFABoxModelChkBttnImpl::placeMark()
{
    const XFABoxSettings& own = settings();
    const bool isStacked = isCaptionStacked();
    const bool hasReserve = hasCaption_ && caption_->reserve;
    // A caption whose text range is empty counts as none, unless it has a reserve: that room is
    // kept even for empty text.
    const bool isAlone
        = !hasCaption_ || (!hasReserve && caption_->start.getIndex() == caption_->end.getIndex());
    const xqMeasureRect frame = own.margin.inset(getFrame());
    // With no reserve, the caption gets what the mark leaves: in a frame 100 wide with a mark of
    // 10 it gets 90. If the frame is smaller than the mark this turns negative, and cutFrame()
    // clamps it, so the caption gets nothing.
    const Sides sides = cutFrame(isAlone ? xqMeasurement()
            : hasReserve                 ? *caption_->reserve
                         : (isStacked ? frame.getHeight() : frame.getWidth()) - markSize_);
    captionRect_ = {};
    if (hasCaption_) {
        captionRect_ = own.captionMargin.inset(sides.caption);
        fitCaptionToRect();
        limitCaptionToRect();
    }

    const xqMeasureRect& room = sides.content;
    // Without a reserve the mark's side of the split is just as long as the mark, so there is
    // nothing to align on that axis. Beginning at the start also means that, in a frame too small
    // for it, the mark sticks out at the far end.
    const xqMeasurement x
        = alignMark(isStacked || hasReserve || isAlone ? placeOf(markHAlign_) : Place::first,
            room.x0(), room.x1(), markSize_);
    const xqMeasurement y
        = alignMark(!isStacked || hasReserve || isAlone ? placeOf(markVAlign_) : Place::first,
            room.y0(), room.y1(), markSize_);
    contentRect_ = {x, y, x + markSize_, y + markSize_};
}

// The ranges stay: a new caption decides anew.
void XFABoxModelChkBttnImpl::resize(const xqMeasurement& width, const xqMeasurement& height)
{
    width_ = width;
    height_ = height;
    placeMark();
}

void XFABoxModelChkBttnImpl::relayoutGrowable(bool)
{
    if (widthRange_.isGrowable || heightRange_.isGrowable)
        place();
}

// A form has many marks and draws few, so none is kept.
bool XFABoxModelChkBttnImpl::drawContent(const XFATextDrawing& drawing)
{
    XFANodeImpl& formNode = *getFormNode();
    XFANodeImpl* widget = PeekXFAWidget(formNode);
    const XFAMark kind = widget && widget->getTag() == XFATag::checkButton
        ? widget->getEnum<XFAMark>(XFATag::mark)
        : XFAMark::default_;
    // The shift below belongs to this mark alone, so it is made on a copy of the caller's drawing.
    XFATextDrawing moved = drawing;
    xqTextAttr look = ReadXFATextLook(formNode, env_, formNode.resolveLocaleName(), false);
    look.setVerticalAlign(xqTextAttr::VerticalAlign::middle);
    look.setHorizontalAlign(xqTextAttr::HorizontalAlign::center);
    // Whatever else the form says of a line and its letters is meant for the caption.
    for (const auto distance : {xqTextAttr::SpaceBefore, xqTextAttr::SpaceAfter,
             xqTextAttr::TextIndent, xqTextAttr::MarginLeft, xqTextAttr::MarginRight})
        look.setMeasure(distance, xqMeasurement());
    look.setUnderline(XFAFontAppearance::none);
    look.setOverline(XFAFontAppearance::none);
    look.setLineThrough(XFAFontAppearance::none);
    if (XFAFontService* fonts = env_.getFontService()) {
        // The letter is smaller than its square: for a mark of 10 the font size is 7 for a check
        // and 8 for the others.
        const double part = kind == XFAMark::check ? 0.7 : 0.8;
        xqFontInstance font = fonts->getSymbolFontInstance(ScaleMeasurement(markSize_, part));
        // If this fails too, or there is no font service, the look keeps the font read from the
        // form and the origin isn't moved.
        if (!font)
            font = fonts->getDefaultFontInstance();
        if (font)
            look.setFontInstance(font, font.getTypeface());
        if (font)
            moved.origin.y -= findDistanceBelowMiddle(font, *letterOf(kind));
    }
    const auto mark = makeRef<XFAOMRADisplayImpl>(env_, xqString(letterOf(kind)));
    mark->getRange().setTextAttr(look);
    // The centring set above needs a region as large as the square; otherwise the letter would be
    // centred in no more than its own extent.
    mark->getRegion().setMinWidth(contentRect_.getWidth());
    mark->getRegion().setMinHeight(contentRect_.getHeight());
    return env_.renderTextDisplay(moved, &mark->getDisplay(), getRotation());
}
