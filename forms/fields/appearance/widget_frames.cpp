/*
 * Draws the backgrounds, frames, circles and crosses of form widgets as path operations on a
 * ContentWriter. The two frame methods derive a shade from the background, choose edge colours by
 * border style and pressed state, and paint from back to front, the fill first. A transparent
 * colour means that the part is left out. Colours, line width and dash stay in force in the writer
 * unless saveState and restoreState enclose them, so the order of the calls matters.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

constexpr ColorSpec grayLevel(Fixed level)
{
    return {ColorSpec::gray, {level}};
}

constexpr ColorSpec white = grayLevel(fixedOne);
constexpr ColorSpec black = grayLevel(0);
// Levels are 16.16 fixed-point numbers: 0x8080 is 32896 / 65536, about 0.50, and 0xC0C0 is about
// 0.75.
constexpr ColorSpec darkGray = grayLevel(0x8080);
constexpr ColorSpec lightGray = grayLevel(0xC0C0);
constexpr ColorSpec none{ColorSpec::transparent};

bool isNone(const ColorSpec& color)
{
    return color.isSpace(ColorSpec::transparent);
}

ColorSpec darkShade(const ColorSpec& background)
{
    // A missing background and a gray one of whatever level give the same light gray. Callers that
    // want an unfilled frame to stay unfilled must therefore ask isNone themselves.
    if (isNone(background) || background.isSpace(ColorSpec::gray))
        return lightGray;
    ColorSpec shade = background;
    // The loop below changes the first three components, which must be red, green and blue by
    // then.
    shade.convertToSpace(ColorSpec::rgb);
    // Takes about a quarter off: full intensity, 0x10000, becomes 0xBFC0, about 0.75.
    for (Fixed& component : std::span{shade.components}.first(3))
        component = std::min(component - 0x4040, fixedOne);
    return shade;
}

// The colours of the two edges that make a frame stand out or lie deep, and of what it surrounds.
struct Bevel {
    ColorSpec upperLeft = none;
    ColorSpec lowerRight = none;
    ColorSpec background = none;
};

// The light comes from the upper left: a raised frame is white there and shaded at the lower
// right, and pressing it swaps the two. A pressed inset frame also takes the shade as its
// background. The other styles get a single shaded edge at the upper left.
Bevel bevelOf(const WidgetFrame& frame, const ColorSpec& shade)
{
    if (frame.style == BorderStyle::beveled)
        return frame.pressed ? Bevel{shade, white, frame.background}
                             : Bevel{white, shade, frame.background};
    if (frame.style == BorderStyle::inset)
        return frame.pressed ? Bevel{black, white, shade}
                             : Bevel{darkGray, lightGray, frame.background};
    return {shade, none, frame.background}; // a flat frame that is pushed in
}

void fillRect(ContentWriter& writer, const FixedRect& rect, const ColorSpec& color)
{
    if (isNone(color))
        return;
    // The colour goes before the path, as PDF allows no colour operators between building a path
    // and painting it.
    writer.setFillColor(color);
    writer.rectangle(rect);
    writer.fill();
}

void fillPolygon(
    ContentWriter& writer, const ColorSpec& color, std::initializer_list<FixedPoint> corners)
{
    if (isNone(color))
        return;
    writer.setFillColor(color);
    // Needs at least one corner. The outline isn't closed explicitly, because filling closes an
    // open path by itself.
    writer.moveTo(corners.begin()->x, corners.begin()->y);
    for (const FixedPoint& corner : std::span{corners}.subspan(1))
        writer.lineTo(corner.x, corner.y);
    writer.fill();
}

// Callers check for a transparent border colour first. The dash of three units on and three off
// isn't taken back here and also affects later strokes.
void setBorderPen(ContentWriter& writer, const WidgetFrame& frame)
{
    writer.setStrokeColor(frame.borderColor);
    writer.setLineWidth(frame.width);
    if (frame.style == BorderStyle::dashed)
        writer.setDash({fixedFromInt(3)});
}

void strokeBorder(ContentWriter& writer, const FixedRect& rect, const WidgetFrame& frame)
{
    if (isNone(frame.borderColor))
        return;
    setBorderPen(writer, frame);
    // A stroke lies half on each side of its path, so the path is moved inwards by half the width.
    // In a box of 100 by 20 at the origin with width 2, the rectangle runs from 1 to 99 and from 1
    // to 19, and the ink ends at the box.
    const Fixed half = frame.width / 2;
    if (frame.style == BorderStyle::underline) {
        writer.moveTo(rect.left, rect.bottom + half);
        writer.lineTo(widthOf(rect), rect.bottom + half);
    } else {
        const Fixed left = rect.left + half, bottom = rect.bottom + half;
        writer.rectangle({left, bottom + heightOf(rect) - frame.width,
            left + widthOf(rect) - frame.width, bottom});
    }
    writer.closeStroke();
}

// Sets no pen of its own: it relies on strokeBorder having just set colour, width and dash. Five
// cells on a width of 100 are 20 wide and get four lines, 20, 40, 60 and 80 from the left.
void strokeCombDividers(ContentWriter& writer, const FixedRect& rect, const WidgetFrame& frame)
{
    if (isNone(frame.borderColor) || !frame.comb || frame.combCells < 2)
        return;
    const Fixed cell = PeluSupport.fixedDivide(widthOf(rect), IntToFixed(frame.combCells));
    for (int i = 1; i < frame.combCells; ++i) {
        const Fixed x = rect.left + i * cell;
        writer.moveTo(x, heightOf(rect) - frame.width);
        writer.lineTo(x, rect.bottom + frame.width / 2);
    }
    writer.closeStroke();
}

void drawBevel(
    ContentWriter& writer, const FixedRect& rect, const WidgetFrame& frame, const Bevel& bevel)
{
    fillRect(writer, rect, bevel.background);
    // The border takes the outermost line width and the edges the next one. Each polygon is an
    // L-shaped band between outer and inner, and the two meet in diagonals at the lower left and
    // upper right corners.
    FixedRect outer = rect;
    InsetFixedRect(outer, frame.width, frame.width);
    FixedRect inner = outer;
    InsetFixedRect(inner, frame.width, frame.width);
    fillPolygon(writer, bevel.upperLeft,
        {{outer.left, outer.bottom}, {outer.left, outer.top}, {outer.right, outer.top},
            {inner.right, inner.top}, {inner.left, inner.top}, {inner.left, inner.bottom}});
    fillPolygon(writer, bevel.lowerRight,
        {{outer.right, outer.top}, {outer.right, outer.bottom}, {outer.left, outer.bottom},
            {inner.left, inner.bottom}, {inner.right, inner.bottom}, {inner.right, inner.top}});
    // Comes last so that the border lies over the background, which was filled up to the edge of
    // rect.
    strokeBorder(writer, rect, frame);
}

using CirclePaint = WidgetAppearanceContext::CirclePaint;

void DrawCirclePath(ContentWriter& writer, FixedPoint centre, Fixed radius, CirclePaint paint)
{
    const Fixed r = radius;
    // Control points at 0.5523 of the radius make a cubic curve follow a quarter circle closely:
    // 5.523 for a radius of 10.
    const Fixed k = PeluSupport.fixedMultiply(PeluSupport.floatToFixed(0.5523), r);
    writer.saveState();
    // Moves the origin to the centre, so the curves can be written around zero. The caller's
    // colours and line width still apply inside the saved state.
    writer.concatMatrix({fixedOne, 0, 0, fixedOne, centre.x, centre.y});
    writer.moveTo(r, 0);
    writer.curveTo(r, k, k, r, 0, r);
    writer.curveTo(-k, r, -r, k, -r, 0);
    writer.curveTo(-r, -k, -k, -r, 0, -r);
    writer.curveTo(k, -r, r, -k, r, 0);
    switch (paint) {
    case CirclePaint::fill:
        writer.fill();
        break;
    case CirclePaint::stroke:
        writer.stroke();
        break;
    case CirclePaint::closeStroke:
        writer.closeStroke();
        break;
    }
    writer.restoreState();
}

// The upper left half or the lower right one.
void strokeHalfCircle(
    ContentWriter& writer, FixedPoint centre, Fixed radius, const ColorSpec& color, bool upperLeft)
{
    if (isNone(color))
        return;
    constexpr Fixed diagonal = 46341; // the sine of 45 degrees
    // A negative radius turns the same two curves by 180 degrees, which gives the lower right
    // half.
    const Fixed r = upperLeft ? radius : -radius;
    // 36196 / 65536 is the 0.5523 of DrawCirclePath.
    const Fixed k = PeluSupport.fixedMultiply(r, 36196);
    writer.setStrokeColor(color);
    writer.saveState();
    // Turns by 45 degrees as well as moving to the centre: the half above the horizontal axis
    // becomes the one that runs from upper right over upper left to lower left.
    writer.concatMatrix({diagonal, diagonal, -diagonal, diagonal, centre.x, centre.y});
    writer.moveTo(r, 0);
    writer.curveTo(r, k, k, r, 0, r);
    writer.curveTo(-k, r, -r, k, -r, 0);
    writer.stroke();
    writer.restoreState();
}

}

Fixed BorderLineWidth(const BorderStyle& border)
{
    // The limits keep the width, and its double in BorderInset, within the range of a 16.16
    // number.
    return fixedFromInt(std::clamp(border.width, 0, 1000));
}

Fixed BorderInset(const BorderStyle& border)
{
    // These styles have a band of edges inside the border, as drawBevel paints it: width 2 takes 4
    // on each side, but 2 with a solid border.
    const bool isDouble
        = border.style == BorderStyle::beveled || border.style == BorderStyle::inset;
    return BorderLineWidth(border) * (isDouble ? 2 : 1);
}

void WidgetAppearanceContext::drawFrame(const FixedRect* within, const WidgetFrame& frame)
{
    const FixedRect& rect = within ? *within : box_;
    const ColorSpec shade = darkShade(frame.background);
    switch (frame.style) {
    case BorderStyle::solid:
    case BorderStyle::dashed:
        if (frame.pressed && frame.pushes)
            return drawBevel(writer_, rect, frame, bevelOf(frame, shade));
        // Pressed without being pushed in, a frame only darkens, and one without a background
        // stays empty.
        fillRect(
            writer_, rect, frame.pressed && !isNone(frame.background) ? shade : frame.background);
        strokeBorder(writer_, rect, frame);
        strokeCombDividers(writer_, rect, frame);
        break;
    case BorderStyle::beveled:
    case BorderStyle::inset:
        drawBevel(writer_, rect, frame, bevelOf(frame, shade));
        break;
    case BorderStyle::underline:
        if (frame.pressed && frame.pushes)
            return drawBevel(writer_, rect, frame, bevelOf(frame, shade));
        fillRect(writer_, rect, frame.background);
        strokeBorder(writer_, rect, frame);
        break;
    }
}

void WidgetAppearanceContext::drawRoundFrame(const FixedRect* within, const WidgetFrame& frame)
{
    // Depends on the order of the enumerators: styles after underline draw nothing.
    if (frame.style > BorderStyle::underline)
        return;
    const FixedRect& rect = within ? *within : box_;
    const Fixed radius = std::min(widthOf(rect), heightOf(rect)) / 2;
    const FixedPoint centre{rect.left + widthOf(rect) / 2, rect.bottom + heightOf(rect) / 2};
    const ColorSpec shade = darkShade(frame.background);
    const bool hasEdges = frame.style == BorderStyle::beveled || frame.style == BorderStyle::inset;
    const Bevel bevel = hasEdges
        ? bevelOf(frame, shade)
        : Bevel{none, none, frame.pressed && !isNone(frame.background) ? shade : frame.background};
    if (!isNone(bevel.background)) {
        writer_.setFillColor(bevel.background);
        DrawCirclePath(writer_, centre, radius, CirclePaint::fill);
    }
    // setBorderPen is skipped when the border has no colour, but the half circles below need the
    // width all the same.
    if (hasEdges)
        writer_.setLineWidth(frame.width);
    if (!isNone(frame.borderColor)) {
        setBorderPen(writer_, frame);
        DrawCirclePath(writer_, centre, radius - frame.width / 2, CirclePaint::closeStroke);
    }
    // Puts the edges right inside the border. With radius 10 and width 2 the border is stroked at
    // 9 and covers 8 to 10, the edges at 7 and cover 6 to 8.
    const Fixed edgeRadius = radius - frame.width * 3 / 2;
    strokeHalfCircle(writer_, centre, edgeRadius, bevel.upperLeft, true);
    strokeHalfCircle(writer_, centre, edgeRadius, bevel.lowerRight, false);
}

void WidgetAppearanceContext::fillBackground(Fixed opacity, const ColorSpec* color, bool save)
{
    if (save)
        writer_.saveState();
    // Without save, opacity and colour remain set for whatever is drawn next.
    writer_.setFillAlpha(opacity);
    writer_.setFillColor(color ? *color : white);
    writer_.rectangle(box_);
    writer_.fill();
    if (save)
        writer_.restoreState();
}

void WidgetAppearanceContext::drawCircle(
    Fixed x, Fixed y, Fixed radius, const ColorSpec* color, CirclePaint paint)
{
    // Without a colour, the one already set in the writer is used.
    if (color && paint == CirclePaint::fill)
        writer_.setFillColor(*color);
    else if (color)
        writer_.setStrokeColor(*color);
    DrawCirclePath(writer_, {x, y}, radius, paint);
}

void WidgetAppearanceContext::drawCross(const FixedRect& within, const ColorSpec& color)
{
    FixedRect rect = within;
    InsetFixedRect(rect, fixedOne, fixedOne);
    const Fixed side = std::min(widthOf(rect), heightOf(rect));
    // Cuts the longer side down to a centred square; the other inset is zero. A box of 22 by 12 is
    // 20 by 10 after the first inset, and 5 off the left and right leave 10 by 10.
    InsetFixedRect(rect, (widthOf(rect) - side) / 2, (heightOf(rect) - side) / 2);
    // A dashed border drawn before would otherwise break up the cross.
    writer_.setDash({});
    writer_.setStrokeColor(color);
    writer_.setLineWidth(fixedOne);
    writer_.moveTo(rect.left, rect.top);
    writer_.lineTo(rect.right, rect.bottom);
    writer_.moveTo(rect.right, rect.top);
    writer_.lineTo(rect.left, rect.bottom);
    writer_.closeStroke();
}
