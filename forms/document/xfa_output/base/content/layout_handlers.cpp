/*
 * Passes the pieces of a laid-out text on to the device driver. A piece first becomes the driver's
 * current box and is then drawn, so the box has to be set directly before the drawing call. Field
 * handlers add their x offset to that box and give drawBehind() a chance to paint first. The
 * handler of choice lists uses this to put a gray ground behind a selected item: it remembers the
 * source text of the item and compares it with the field's selection when the run arrives.
 */
#include "forms/document/xfa_output/base/content/layout_handlers.h"

#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/xfa/template/fields/field.h"

#include <cstdio>

namespace {

// Without an extent the box is only a point, which is how runs of text are placed.
XFADrawingBox boxAt(const xqMeasurePoint& position, const xqMeasurePoint& extent = {})
{
    return {position.x, position.y, extent.x, extent.y};
}

constexpr XFARGB selectionGray{180, 180, 180};

}

bool PAStaticTextHandler::takesLetterSpacing() const
{
    return driver_.takesLetterSpacing();
}

void PAStaticTextHandler::drawText(const xqMeasurePoint& position, const xqString& text,
    const xqFontInstance& font, const XFAFontAppearance& look)
{
    driver_.setBox(boxAt(position));
    driver_.drawHyperlink({.text = text, .font = font, .look = look}, false);
}

void PAStaticTextHandler::drawChars(const xqMeasurePoint& position,
    std::span<const std::uint32_t> glyphs, const xqFontInstance& font,
    const XFAFontAppearance& look)
{
    driver_.setBox(boxAt(position));
    driver_.drawHyperlink({.glyphs = glyphs, .font = font, .look = look}, false);
}

void PAStaticTextHandler::drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle)
{
    driver_.setBox(XFADrawingBox::of(rect));
    driver_.drawRectangle(rectangle);
}

void PAStaticTextHandler::drawLine(
    const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line)
{
    driver_.setBox(boxAt(from, extent));
    driver_.drawLine(line, true, false);
}

void PAStaticTextHandler::setClipRect(const xqMeasureRect& rect)
{
    driver_.rectangleHook(rect);
}

void PAStaticTextHandler::beginParagraph()
{
    driver_.paragraphHook();
}

void PAStaticTextHandler::setSourceText(std::u32string_view text)
{
    driver_.textHook(text);
}

void PAStaticTextHandler::drawGlyphRuns(const xqGfxClusterList& clusters, bool)
{
    driver_.clusterHook(clusters);
}

// The label holds for what is drawn until endNestedStream() clears it.
void PAStaticTextHandler::beginNestedStream(const xqGfxStyle& style)
{
    driver_.setLabelText(style);
}

void PAStaticTextHandler::endNestedStream(const xqGfxStyle&)
{
    driver_.clearLabelText();
}

void PAFieldTextHandler::drawText(const xqMeasurePoint& position, const xqString& text,
    const xqFontInstance& font, const XFAFontAppearance& look)
{
    // This comes before setBox(), because drawBehind() may set the driver's box for its own
    // rectangle.
    drawBehind(position);
    driver_.setBox(boxAt({position.x + xOffset_, position.y}));
    driver_.drawTransformedHyperlink({.text = text, .font = font, .look = look});
}

void PAFieldTextHandler::drawChars(const xqMeasurePoint& position,
    std::span<const std::uint32_t> glyphs, const xqFontInstance& font,
    const XFAFontAppearance& look)
{
    // As in drawText(), the ground is painted before the box of the run is set.
    drawBehind(position);
    driver_.setBox(boxAt({position.x + xOffset_, position.y}));
    driver_.drawTransformedHyperlink({.glyphs = glyphs, .font = font, .look = look});
}

void PAFieldTextHandler::drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle)
{
    // Only x moves; the base class then sets the box from the moved rectangle.
    PAStaticTextHandler::drawRectangle(OffsetRect(rect, {xOffset_, {}}), rectangle);
}

void PAFieldTextHandler::drawLine(
    const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line)
{
    driver_.setBox(boxAt({from.x + xOffset_, from.y}, extent));
    driver_.drawLine(line, true, true);
}

PAChoiceListSelectTextHandler::PAChoiceListSelectTextHandler(
    DeviceDriver& driver, XFALayoutNodeImpl& list, const xqMeasurement& xOffset)
    : PAFieldTextHandler(driver, list.getFormNode()->getModel(), xOffset)
    , list_(&list)
    , lineHeight_(MeasureUnit::point, 10000)
{
    if (XFANodeImpl* font = list.getFormNode()->peekElement(XFATag::font)) {
        // A scale that can't be read as a number leaves the 100 in place. A size of 10 points at
        // 120 percent gives rows of 12 points.
        double percent = 100;
        std::sscanf(font->getText(XFATag::fontVerticalScale).c_str(), "%lf", &percent);
        lineHeight_ = ScaleMeasurement(font->getMeasurement(XFATag::size), percent / 100);
    }
}

void PAChoiceListSelectTextHandler::setSourceText(std::u32string_view text)
{
    PAFieldTextHandler::setSourceText(text);
    // The text waits here for the next run, where drawBehind() takes it.
    pendingText_ = xqString(text);
}

void PAChoiceListSelectTextHandler::drawBehind(const xqMeasurePoint& position)
{
    auto* field = castObject<XFAFieldImpl>(list_->getFormNode().get());
    // Taking the text empties it, so an item in several runs gets its ground once, before the
    // first, and later runs aren't painted over. It is taken even when nothing is highlighted, so
    // that it can't be mistaken for the text of a later run.
    xqString text = std::exchange(pendingText_, {});
    text.trimLeadingSpace();
    if (!highlightsSelection || text.isEmpty() || !field
        || !field->isItemSelectedByText(text, true))
        return;

    // The row as it lies in the upright list, then turned with it.
    const XFABoxModel& box = list_->getBoxModel();
    const std::int32_t degrees = box ? box->getRotation() : 0;
    const xqMeasureRect content
        = OffsetRect(list_->getContentExtent(), list_->getAbsolutePosition());
    // In a quarter turn the upright list is as wide as the turned content is high.
    const bool isQuarterTurned = degrees % 180 != 0;
    const xqMeasurement width = isQuarterTurned ? content.getHeight() : content.getWidth();
    const xqMeasurePoint corner = content.getTopLeft();
    // How far the row's top lies below the top of the upright list. With the corner at y 20, a row
    // height of 12 and a run at y 56, it is 56 - 12 - 20 = 24, and the upright row reaches from 44
    // to 56.
    const xqMeasurement above = position.y - lineHeight_ - corner.y;
    xqMeasureRect row(content.x0(), position.y - lineHeight_, content.x0() + width, position.y);
    // The distance from the top becomes one from the left at 90 degrees, from the bottom at 180
    // and from the right at 270. With 24 above and a height of 12, a corner at x 10 gives a row
    // from x 34 to 46 at 90 degrees; a right edge at 110 gives one from 74 to 86 at 270. Other
    // angles keep the upright row.
    switch (degrees) {
    case 90:
        row = {corner.x + above, corner.y, corner.x + above + lineHeight_, content.y1()};
        break;
    case 180:
        row = {
            content.x0(), content.y1() - above - lineHeight_, content.x1(), content.y1() - above};
        break;
    case 270:
        row = {content.x1() - above - lineHeight_, corner.y, content.x1() - above, content.y1()};
        break;
    default:
        break;
    }
    driver_.setBox(XFADrawingBox::of(row));
    XFABorderLook look;
    // The edge is hidden, so only the fill shows.
    look.edges = {{.presence = XFAPresence::hidden}};
    look.fill = XFAFillShape{.colour = selectionGray};
    driver_.drawRectangle(look);
}

void PAGraphicHandler::drawLine(
    const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line)
{
    driver_.setBox(boxAt(from, extent));
    driver_.drawLine(line, true, true);
}
