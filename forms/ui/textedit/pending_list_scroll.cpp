/*
 * Paints a scroll bar into a drawing context, as long as it is visible. Each part comes in local
 * coordinates, is turned into a device rectangle, filled, and framed in the dark colour. The
 * ground of the bar goes first, since the arrows and the thumb lie on top of it.
 */
#include "forms/appearance/content/geometry.h"
#include "forms/ui/textedit/list_scroll.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"

// A scroll bar is drawn in plain shapes, and doesn't fade while nobody uses it.

namespace Ln {

void CPDTEScroll::draw(DrawContext context)
{
    if (!isVisible())
        return;
    const HostColor face = ToHostColor(face_), dark = ToHostColor(dark_);
    const auto drawPart = [&](const FixedRect& part, const HostColor& fill) {
        const DeviceRect rect = metrics_.localRectToDevice(part);
        PeluViewUserInterface.setDrawColors(context, fill, fill);
        PeluViewUserInterface.fillRect(context, rect);
        PeluViewUserInterface.setDrawColors(context, dark, dark);
        PeluViewUserInterface.frameRect(context, rect);
        return rect;
    };
    // Tip and foot keep a third of the height from the edges, the ends a quarter of the width. In
    // a part 12 by 12 from the origin, the upward arrow runs from (6, 8) to (3, 4) and (9, 4).
    const auto drawArrow = [&](const FixedRect& part, bool up) {
        drawPart(part, face);
        const Fixed dx = widthOf(part) / 4, dy = heightOf(part) / 3;
        const Fixed tip = up ? part.top - dy : part.bottom + dy;
        const Fixed foot = up ? part.bottom + dy : part.top - dy;
        const auto pixel = [&](Fixed x, Fixed y) {
            const DeviceRect point = metrics_.localRectToDevice({x, y, x, y});
            return DevicePoint{point.left, point.top};
        };
        const DevicePoint middle = pixel((part.left + part.right) / 2, tip);
        for (const DevicePoint end : {pixel(part.left + dx, foot), pixel(part.right - dx, foot)})
            PeluViewUserInterface.drawLine(context, middle.x, middle.y, end.x, end.y, 2);
    };

    const Parts parts = getParts();
    PeluViewUserInterface.setLineStyle(context, 0);
    drawPart(metrics_.getScrollBarRect(), face);
    drawArrow(parts.startArrow, true);
    drawArrow(parts.endArrow, false);
    drawPart(parts.thumb, dark);
}

}
