/*
 * Reads the caption of a box into a text display of its own, then measures, draws and exports it.
 * readCaption comes first; measureCaption gives the derived box a size to place, and
 * fitCaptionToRect needs the captionRect_ that results. Once the object is cut, its pieces share
 * one display, so a stored piece replaces measuring and the display is not resized. The free
 * functions for limits, drawing and export also serve the content's text.
 */
#include "forms/xfa/layout/box/captioned_box.h"

#include "forms/engine/markup/rtf_out.h"
#include "forms/engine/markup/xhtml_in.h"
#include "forms/engine/markup/xhtml_out.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"

namespace {

bool isRich(XFAExDataImpl& exData)
{
    return exData.getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0;
}

}

void XFABoxModelCaptionableImpl::resetLayout()
{
    caption_.reset();
    XFABoxModelRenderProxyImpl::resetLayout();
}

// Clears the old state first, so that each early return leaves a box without a caption. The new
// one is built aside and moved in at the end: if reading its markup throws, caption_ is still
// null.
void XFABoxModelCaptionableImpl::readCaption()
{
    caption_.reset();
    hasCaption_ = false;
    captionRect_ = contentRect_ = {};
    XFANodeImpl* node = getFormNode()->peekElement(XFATag::caption);
    if (!node)
        return;
    auto caption = std::make_unique<XFABoxCaption>();
    caption->placement = node->getEnum<XFAPlacement>(XFATag::placement);
    caption->presence = node->getEnum<XFAPresence>(XFATag::presence);
    // These two take no room. An invisible caption goes on from here and keeps its room, though
    // drawCaption skips it.
    if (caption->presence == XFAPresence::hidden || caption->presence == XFAPresence::inactive)
        return;

    auto* content = castObject<XFAContentImpl>(PeekXFAValueContent(*node));
    auto* exData = castObject<XFAExDataImpl>(content);
    const bool isRichText = exData && isRich(*exData);
    // A rich text starts out empty here, as its markup fills the display below.
    caption->display = makeRef<XFAOMRADisplayImpl>(
        env_, content && !isRichText ? content->getValue() : xqString());
    caption->display->getRegion().setHiddenTextOmitted(true);
    const xqTextAttr look
        = ReadXFATextLook(*node, env_, node->resolveLocaleName(), widthRange_.isGrowable);
    xqTextRange range = caption->display->getRange();
    range.setTextAttr(look);
    if (const xqString markup = isRichText ? exData->getValueText({.asXML = true}) : xqString();
        !markup.isEmpty()) {
        // Declared outside the `if`, so that it lasts until the markup has been read.
        std::optional<XFALayoutTextResolver::Reading> reading;
        if (env_.textResolver)
            reading.emplace(*env_.textResolver, *getFormNode());
        xqMarkupXHTMLIn reader(markup, nullptr, &look, env_.textResolver);
        reader.setStyleSheet(&env_.getTextContext().getStyleSheet());
        range.replaceWithMarkup(reader);
    }
    // Taken again after the text was replaced, so that start and end span what is there now.
    range = caption->display->getRange();
    caption->start = range.getStart();
    caption->end = range.getEnd();
    // An inline caption gets no room of its own; the content box puts it in front of its text.
    hasCaption_ = caption->placement != XFAPlacement::inline_;
    // A reserve of 0 or less is dropped, and the caption then takes the size of its text.
    if (hasCaption_ && node->isPropertySpecified(XFATag::reserve))
        if (const xqMeasurement reserve = GetXFABoxLength(node->getMeasurement(XFATag::reserve));
            reserve > xqMeasurement())
            caption->reserve = reserve;
    caption_ = std::move(caption);
}

// Wraps the whole text to the limits, except for a cut object: its piece already has a size, and
// wrapping the shared display again would shift the lines of the other pieces too.
auto XFABoxModelCaptionableImpl::measureCaption(const TextLimits& limits) -> TextSize
{
    if (!caption_ || !caption_->display)
        return {};
    if (caption_->piece)
        return {caption_->piece->getWidth(), caption_->piece->getHeight()};
    SetXFATextLimits(caption_->display->getRegion(), limits.minWidth, limits.maxWidth,
        limits.minHeight, limits.maxHeight);
    const xqMeasureRect text = caption_->display->getDisplay().getTextRect(false);
    return {std::max(text.getWidth(), caption_->display->getRegion().getNeededWidth()),
        text.getHeight()};
}

void XFABoxModelCaptionableImpl::fitCaptionToRect()
{
    if (caption_ && caption_->display && !caption_->piece)
        caption_->display->getRegion().setFixedSize(
            captionRect_.getWidth(), captionRect_.getHeight());
}

// Callers subtract margins from a minimum, which may leave it below 0, so it is raised to 0 here.
// A maximum passes unchanged, because a negative one has a meaning.
void SetXFATextLimits(xqTextRegion& region, const xqMeasurement& minWidth,
    const xqMeasurement& maxWidth, const xqMeasurement& minHeight, const xqMeasurement& maxHeight)
{
    const auto least
        = [](const xqMeasurement& length) { return std::max(length, xqMeasurement()); };
    region.setMinWidth(least(minWidth));
    region.setWidth(maxWidth);
    region.setMinHeight(least(minHeight));
    region.setHeight(maxHeight);
}

xqMeasureRect XFABoxModelCaptionableImpl::getContentRect() const
{
    return hasCaption_ || hasRenderedContent() ? contentRect_
                                               : XFABoxModelLayoutImpl::getContentRect();
}

// The widget's border stands around its text: it gives back the text's distance, less its own.
xqMeasureRect XFABoxModelCaptionableImpl::getWidgetRect() const
{
    const xqMeasureRect content = getContentRect();
    const XFAInsets& text = settings().widgetMargin;
    const XFAInsets& border = settings().widgetBorderMargin;
    // With the content from 10 to 50 across, text insets of 3 and border insets of 1, the widget
    // reaches from 8 to 52.
    return {content.x0() - text.left + border.left, content.y0() - text.top + border.top,
        content.x1() + text.right - border.right, content.y1() + text.bottom - border.bottom};
}

// A cut caption answers the height of its piece, not that of the whole text.
xqMeasurement XFABoxModelCaptionableImpl::getCaptionHeight() const
{
    return hasCaption_ && caption_ && caption_->piece ? caption_->piece->getHeight()
                                                      : getCaptionExtent().getHeight();
}

// Empty for an inline caption too, as its text is part of the content's.
xqString XFABoxModelCaptionableImpl::getCaptionText(const char* format) const
{
    return hasCaption_ && caption_ ? ExportTextRange(format, caption_->start, caption_->end)
                                   : xqString();
}

bool XFABoxModelCaptionableImpl::drawCaption(const XFATextDrawing& drawing)
{
    // True means that nothing was left out for lack of room, so a caption that is not to be seen
    // answers true as well.
    if (!hasCaption_ || !caption_ || caption_->presence != XFAPresence::visible)
        return true;
    if (caption_->piece && caption_->start.isAt(caption_->end))
        return true; // it has ended above, beside a text that goes on
    return DrawXFAText(
        env_, drawing, *caption_->display, caption_->piece, getCaptionRect(), getRotation());
}

// `drawing` is a copy, so the shift and the clip made here do not reach the caller.
bool DrawXFAText(XFALayoutEnv& env, XFATextDrawing drawing, XFAOMRADisplayImpl& text,
    const std::optional<xqMeasureRect>& piece, const xqMeasureRect& room, std::int32_t degrees)
{
    bool isWhole = true;
    if (piece) {
        drawing.clip = *piece;
        // A piece that starts 120 down in the display is drawn with the origin 120 higher, so its
        // top lands where the whole text would begin.
        drawing.origin.y -= piece->y0();
        if (piece->getWidth() > room.getWidth()) {
            drawing.clip.setWidth(room.getWidth());
            isWhole = false;
        }
        if (piece->getHeight() > room.getHeight()) {
            drawing.clip.setHeight(room.getHeight());
            isWhole = false;
        }
    }
    // The drawing comes first in this condition, so that a text cut to its room is still shown
    // before false is answered.
    return env.renderTextDisplay(drawing, &text.getDisplay(), degrees) && isWhole;
}

bool XFABoxModelCaptionableImpl::isCaptionOverflowing() const
{
    if (!hasCaption_ || !caption_ || !caption_->display)
        return false;
    const xqMeasureRect text = caption_->display->getDisplay().getTextRect(false);
    return isTextOverflowing(captionRect_, {text.getWidth(), text.getHeight()});
}

bool XFABoxModelCaptionableImpl::isTextOverflowing(
    const xqMeasureRect& room, const TextSize& text) const
{
    // Half a point across, and what rounding may leave downwards.
    constexpr xqMeasurement acrossTolerance(MeasureUnit::microInch, 6944);
    constexpr xqMeasurement downTolerance(MeasureUnit::microInch, 20);
    // Either direction is enough. A point has about 13889 millionths of an inch, so a text 0.4
    // points too wide still fits, and one 0.6 points too wide does not.
    return text.width - room.getWidth() > acrossTolerance
        || text.height - room.getHeight() > downTolerance;
}

std::int32_t XFABoxModelCaptionableImpl::getDisplayMarker() const
{
    return caption_ && caption_->display
        ? static_cast<std::int32_t>(caption_->display->getDisplay().optionWord)
        : 0;
}

// Moves the positions without measuring or placing anything. The answer is the same whether or not
// there is a caption to change.
bool XFABoxModelCaptionableImpl::setCaptionTextRange(const xqTextPosn& start, const xqTextPosn& end)
{
    if (caption_) {
        caption_->start = start;
        caption_->end = end;
    }
    return isSplitPiece();
}

xqString ExportTextRange(const char* format, const xqTextPosn& start, const xqTextPosn& end)
{
    // A start that belongs to no stream gives an empty text in every format.
    if (!start.getStream())
        return {};
    xqTextRange range;
    range.setSpan(start.getStream(), start.getIndex(), end.getIndex());
    const std::string_view name(format);
    if (name == "plain")
        return range.getText();
    if (name == "html") {
        xqMarkupXHTMLOut writer(nullptr, MeasureUnit::inch, nullptr, true, true, true, true);
        writer.continuesLists = true;
        range.writeMarkup(writer);
        return writer.getResult();
    }
    if (name == "rtf") {
        xqMarkupRtfOut writer;
        range.writeMarkup(writer);
        return writer.getResult();
    }
    return {};
}
