/*
 * Computes where the icon and caption of a button go, and writes the icon into a content stream.
 * GetCaptionRoom gives the space for fitting an automatic font size; the measured text then goes
 * to ArrangeIconAndCaption, whose icon rectangle is the area for DrawIcon. There ComputeIconMatrix
 * applies the scaling and alignment of the IconFit. Lengths are fixed-point numbers.
 */
#include "forms/fields/appearance/icon_layout.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

// Rounded down, so three such parts never exceed the whole.
constexpr Fixed oneThird = 0x5555;

// Whether a side of that length is stretched or shrunk to the room.
bool isScaled(const IconFit& fit, Fixed length, Fixed room)
{
    // "A" scales in both directions, "S" enlarges what is too small and "B" shrinks what is too
    // big. A length equal to the room is left alone.
    return (0 < length && length < room && (fit.scaleWhen == "A"_atom || fit.scaleWhen == "S"_atom))
        || (length > room && (fit.scaleWhen == "A"_atom || fit.scaleWhen == "B"_atom));
}

// Moves and scales the icon, which lies in `bounds`, into the area.
FixedMatrix ComputeIconMatrix(const IconFit& fit, const FixedRect& area, const FixedRect& bounds)
{
    const Fixed width = widthOf(bounds), height = heightOf(bounds);
    const Fixed roomX = widthOf(area), roomY = heightOf(area);
    const auto times = [](Fixed a, Fixed b) { return PeluSupport.fixedMultiply(a, b); };

    bool scaleX = isScaled(fit, width, roomX);
    bool scaleY = isScaled(fit, height, roomY);
    const bool inProportion = fit.scaleHow == "P"_atom;
    // One side overflows and the other doesn't. Both must then follow the same decision to keep
    // the proportions, and "S" scales neither, as enlarging would add to the overflow.
    if (inProportion && (width > roomX) != (height > roomY))
        scaleX = scaleY = fit.scaleWhen == "A"_atom || fit.scaleWhen == "B"_atom;
    if (inProportion
        && ((width == roomX && height <= roomY) || (height == roomY && width <= roomX)))
        scaleX = scaleY = false;

    Fixed x = scaleX ? PeluSupport.fixedDivide(roomX, width) : fixedOne;
    Fixed y = scaleY ? PeluSupport.fixedDivide(roomY, height) : fixedOne;
    // The smaller ratio keeps both sides inside. An icon of 100 by 50 in an area of 50 by 50 has
    // ratios 0.5 and 1, and becomes 50 by 25.
    if (inProportion && scaleX)
        x = y = std::min(x, PeluSupport.fixedDivide(roomY, height));
    // Negative when an unscaled icon is larger than the area; the alignment then shares out the
    // overhang.
    const Fixed freeX = roomX - times(x, width), freeY = roomY - times(y, height);
    // Subtracting the scaled corner of the bounds brings the icon to the area's lower left. The
    // fractions then move it: with 25 free and a vertical share of 0.5 it rises by 12.5.
    return {x, 0, 0, y, area.left - times(x, bounds.left) + times(fit.horizontal, freeX),
        area.bottom - times(y, bounds.bottom) + times(fit.vertical, freeY)};
}

}

FixedPoint GetCaptionRoom(const FixedRect& area, std::uint32_t place)
{
    FixedPoint room{widthOf(area), heightOf(area)};
    if (place == captionBelow || place == captionAbove)
        room.y = PeluSupport.fixedMultiply(room.y, oneThird);
    else if (place == captionRight || place == captionLeft)
        room.x = PeluSupport.fixedMultiply(room.x, oneThird);
    return room;
}

IconAndCaption ArrangeIconAndCaption(
    const FixedRect& area, std::uint32_t place, Fixed gap, Fixed textWidth, Fixed textHeight)
{
    const Fixed freeX = widthOf(area) - textWidth, freeY = heightOf(area) - textHeight;
    // Clamped at 0 when text and gap use up the area; the empty rectangle is dropped at the end.
    const Fixed iconWidth = std::max(0, freeX - gap), iconHeight = std::max(0, freeY - gap);
    FixedRect icon = area;
    FixedRect caption = area;
    switch (place) {
    case captionBelow:
        // In an area 60 high with text of 10 and a gap of 2, the icon spans 12 to 60 and the
        // caption 0 to 10.
        icon.bottom = icon.top - iconHeight;
        InsetFixedRect(caption, freeX / 2, (freeY - gap - iconHeight) / 2);
        caption.top = caption.bottom + textHeight;
        break;
    case captionAbove:
        icon.top = icon.bottom + iconHeight;
        InsetFixedRect(caption, freeX / 2, (freeY - iconHeight) / 2);
        break;
    case captionRight:
        icon.right = icon.left + iconWidth;
        InsetFixedRect(caption, (freeX - iconWidth) / 2, freeY / 2);
        // The gap corrects for the inset. With a width of 100, text of 40 and a gap of 2, the
        // caption spans 61 to 99, whose middle, 80, is that of text flush with the right edge.
        caption.left = caption.right + gap - textWidth;
        break;
    case captionLeft:
        icon.left = icon.right - iconWidth;
        InsetFixedRect(caption, (freeX - iconWidth) / 2, freeY / 2);
        caption.right = caption.left - gap + textWidth;
        break;
    case captionOnly:
    case captionOver:
        InsetFixedRect(caption, freeX / 2, freeY / 2);
        break;
    }
    // Relies on the order of CaptionPlace. iconOnly matches no case above, so its icon keeps the
    // whole area.
    const bool hasIcon = place >= iconOnly && place <= captionOver && icon.left < icon.right
        && icon.bottom < icon.top;
    return {hasIcon ? std::optional{icon} : std::nullopt, caption};
}

void DrawIcon(ContentWriter& writer, CosObj icon, const FixedRect& area, const IconFit& fit)
{
    writer.saveState();
    if (!fit.ignoresBorder) {
        // The clip is set before the matrix because the area is in the button's coordinates.
        // Ending the path makes the clip take effect without painting the rectangle.
        writer.rectangle(area);
        writer.clip();
        writer.endPath();
    }
    writer.concatMatrix(ComputeIconMatrix(fit, area, GetFormXObjectBounds(icon)));
    writer.resetGraphicsState();
    writer.drawXObject("FRM"_atom);
    writer.restoreState();
    writer.addXObject("FRM"_atom, Atom::none, icon);
}
