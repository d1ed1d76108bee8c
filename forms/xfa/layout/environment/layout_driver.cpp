/*
 * Turns what the graphics engine draws into calls on the layout environment's current handler.
 * Lines and boxes are built as elements in the handler's model and take their look from the
 * driver's line and fill attributes; texts and glyphs go through drawClipped, which adds font,
 * decoration and clip. Runs, styles and paragraphs are handed on unchanged. The environment has a
 * handler only while it draws a display, so outside that time these calls have no effect.
 */
#include "forms/xfa/layout/environment/layout_driver.h"

#include "forms/engine/text/display/draw/glyph_iterator.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/template/properties/color.h"

#include <cmath>

namespace {

constexpr std::int64_t unitsPerInch = 1200;

// The patterns of graphics attributes.
enum : std::int32_t {
    horizontalHatch = xqGfxAttr::solidPattern + 1, // and the others, in the order of XFAPatternType
    // The hatches are a closed range of six, and the line patterns count on from its end, so a
    // value inserted here would shift all that follow.
    crossDiagonalHatch = horizontalHatch + 5,
    dottedLine,
    dashedLine,
    dashDotLine,
    dashDotDotLine,
};

std::optional<XFAStroke> strokeOf(std::int32_t pattern)
{
    switch (pattern) {
    case xqGfxAttr::solidPattern:
        return XFAStroke::solid;
    case dottedLine:
        return XFAStroke::dotted;
    case dashedLine:
        return XFAStroke::dashed;
    case dashDotLine:
        return XFAStroke::dashDot;
    case dashDotDotLine:
        return XFAStroke::dashDotDot;
    // Hatches and unknown codes have no stroke, and absLineTo then leaves that attribute unset.
    default:
        return std::nullopt;
    }
}

void setColor(XFANodeImpl& owner, const xqGfxColour& colour)
{
    static_cast<XFAColorImpl*>(owner.getElement(XFATag::color))->setRGB(XFARGB::of(colour));
}

void setThickness(XFANodeImpl& edge, const xqMeasurement& thickness)
{
    edge.setAttribute(makeRef<XFAMeasurementImpl>(thickness), XFATag::thickness);
}

}

XFALayoutDriver::XFALayoutDriver()
{
    setResolution(unitsPerInch, unitsPerInch);
}

XFALayoutHandler* XFALayoutDriver::getHandler() const
{
    return layoutEnv_ ? layoutEnv_->getCurrentHandler() : nullptr;
}

void XFALayoutDriver::absLineTo(const xqMeasurePoint& point, std::uint32_t)
{
    XFALayoutHandler* const handler = getHandler();
    // Elements need a model to be created in, so a handler without one gets texts but no lines or
    // boxes.
    if (!handler || !handler->getModel())
        return;
    const xqGfxLineAttr& look = *getLineAttr();
    // Codes other than 0 and 1 fall to the last choice: 2 gives an even hand or a square cap.
    const auto choose = [](std::int32_t code, auto first, auto second, auto other) {
        return code == 0 ? first : code == 1 ? second : other;
    };
    const XFANode line = handler->getModel()->createNode(XFATag::line);
    line->setEnum(
        choose(look.lineStyleA, XFAHand::left, XFAHand::right, XFAHand::even), XFATag::hand);
    XFANodeImpl& edge = *line->getElement(XFATag::edge);
    edge.setEnum(choose(look.lineStyleB, XFACap::butt, XFACap::round, XFACap::square), XFATag::cap);
    setColor(edge, look.getColour());
    setThickness(edge, look.width);
    if (const auto stroke = strokeOf(look.getPattern()))
        edge.setEnum(*stroke, XFATag::stroke);

    const xqMeasurePoint from = rotatePoint(getAbsCurrentPoint());
    handler->drawLine(from, rotatePoint(point) - from, *line);
    // Kept unrotated, as the start of the next line is rotated when that line is drawn.
    setAbsCurrentPoint(point);
}

void XFALayoutDriver::absDrawRect(const xqMeasureRect& rect, std::uint32_t)
{
    XFALayoutHandler* const handler = getHandler();
    if (!handler || !handler->getModel())
        return;
    const xqGfxFillAttr& look = *getFillAttr();
    XFAModelImpl& model = *handler->getModel();
    const XFANode rectangle = model.createNode(XFATag::rectangle);
    rectangle->setEnum(XFAHand::right, XFATag::hand);
    XFANodeImpl& fill = *rectangle->getElement(XFATag::fill);
    setColor(fill, look.getColour());
    // A pattern four past horizontalHatch becomes the XFAPatternType four past horizontal, so both
    // enums must keep the same order. One that is neither solid nor a hatch, such as a dotted
    // line, sets only the colour.
    const std::int32_t pattern = look.getPattern();
    if (pattern == xqGfxAttr::solidPattern)
        fill.setOneOfChild(model.createNode(XFATag::solid).get());
    else if (pattern >= horizontalHatch && pattern <= crossDiagonalHatch)
        fill.setOneOfChild(model.createNode(XFATag::pattern).get())
            ->setEnum(XFAPatternType{valueOf(XFAPatternType::horizontal)
                          + static_cast<XFAEnumValue>(pattern - horizontalHatch)},
                XFATag::type);
    setThickness(*rectangle->getElement(XFATag::edge), {}); // all that shows is the fill
    handler->drawRectangle(rect, *rectangle);
}

template <class Draw> void XFALayoutDriver::drawClipped(Draw draw)
{
    XFALayoutHandler* const handler = getHandler();
    if (!handler)
        return;
    const xqGfxTextAttr& attribute = *getTextAttr();
    XFAFontAppearance look;
    look.colour = attribute.getColour();
    look.underline = static_cast<std::uint32_t>(attribute.textOptionA);
    look.overline = static_cast<std::uint32_t>(attribute.textOptionB);
    look.lineThrough = static_cast<std::uint32_t>(attribute.textOptionC);
    // The spacing stays empty for a handler that doesn't take it; canSetCharSpacing lets the
    // caller find that out beforehand.
    if (letterSpacing_ != xqMeasurement() && handler->takesLetterSpacing())
        look.letterSpacing = letterSpacing_.toString();

    handler->setClipRect(clip_);
    draw(*handler, getFontInstance(), look);
    // The clip holds for one text, so driver and handler both go back to the empty one, and a
    // caller has to apply its clip again for the next.
    clip_ = {};
    handler->setClipRect(clip_);
}

bool XFALayoutDriver::canSetCharSpacing() const
{
    const XFALayoutHandler* const handler = getHandler();
    return handler && handler->takesLetterSpacing();
}

void XFALayoutDriver::absDrawText(const xqString& text)
{
    drawClipped([&](XFALayoutHandler& handler, const auto& font, const auto& look) {
        handler.drawText(getAbsCurrentPoint(), text, font, look);
    });
}

void XFALayoutDriver::absDrawChars(std::span<const std::uint32_t> glyphs)
{
    drawClipped([&](XFALayoutHandler& handler, const auto& font, const auto& look) {
        handler.drawChars(getAbsCurrentPoint(), glyphs, font, look);
    });
}

void XFALayoutDriver::setRunText(std::u32string_view text)
{
    if (XFALayoutHandler* const handler = getHandler())
        handler->setSourceText(text);
}

std::int32_t XFALayoutDriver::getTextMode() const
{
    return clusterTextMode;
}

void XFALayoutDriver::setRunClusters(const xqGfxClusterList& clusters, bool flag)
{
    if (XFALayoutHandler* const handler = getHandler())
        handler->drawGlyphRuns(clusters, flag);
}

void XFALayoutDriver::beginStyle(const xqGfxStyle& style)
{
    if (XFALayoutHandler* const handler = getHandler())
        handler->beginNestedStream(style);
}

void XFALayoutDriver::endStyle(const xqGfxStyle& style)
{
    if (XFALayoutHandler* const handler = getHandler())
        handler->endNestedStream(style);
}

void XFALayoutDriver::beginParagraph()
{
    if (XFALayoutHandler* const handler = getHandler())
        handler->beginParagraph();
}

xqGfxDevInfo XFALayoutDriver::getDevInfo() const
{
    return {getClassId(), getResolutionX(), xqGfxDevInfo::Snap::nearestUnlessExact};
}

std::int64_t XFALayoutDriver::getDeviceHeight() const
{
    // The height of the clip that waits for the next text; once that text is drawn, drawClipped
    // has reset it.
    return clip_.getHeight().getValueIn(MeasureUnit::inch);
}

std::int64_t XFALayoutDriver::getDeviceWidth() const
{
    return clip_.getWidth().getValueIn(MeasureUnit::inch);
}
