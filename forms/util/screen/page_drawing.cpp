/*
 * Draws small marks on a page view and converts colors between the host's form and ColorSpec. The
 * arrow takes its place from GetDropDownButtonRect, so a caller that uses the same arguments for
 * both gets a button and an arrow that match. Drawing borrows state from the page view, a context
 * or the current color, and small local structs give it back when the function ends.
 */
#include "forms/util/screen/page_drawing.h"

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

HostColor ToHostColor(const ColorSpec& color)
{
    HostColor result{color.space};
    // Copies as many components as the source has, so the target must have room for them all.
    std::ranges::copy(color.components, result.components);
    return result;
}

ColorSpec FromHostColor(const HostColor& color)
{
    // The number of the color space is taken over as it is, so both sides must number the spaces
    // alike.
    ColorSpec result{static_cast<ColorSpec::Space>(color.space)};
    std::ranges::copy(color.components, result.components);
    return result;
}

ColorSpec GetSelectionColor()
{
    return FromHostColor(PeluViewUserInterface.getUIColor(0));
}

ColorSpec GetSelectedTextColor()
{
    return FromHostColor(PeluViewUserInterface.getUIColor(11));
}

DeviceRect GetDropDownButtonRect(
    const DeviceRect& rect, int rotation, bool buttonOnLeft, bool buttonOutside)
{
    constexpr int size = GetDropDownButtonSize();
    // Along the axis on which the button stands: at its low or its high end?
    const bool isVertical = rotation == 90 || rotation == 270;
    // Unturned, the box's right edge is the high end; at 270 degrees it is the bottom, also high.
    // At 90 it is the top and at 180 the left, both low. A button on the left swaps the ends. For
    // {100, 100, 200, 115} at 0 degrees, inside and on the right, the start is 200 - 15 = 185.
    const bool isHighEnd = (rotation == 0 || rotation == 270) != buttonOnLeft;
    const int low = isVertical ? rect.top : rect.left;
    const int high = isVertical ? rect.bottom : rect.right;
    const int start
        = isHighEnd ? (buttonOutside ? high : high - size) : (buttonOutside ? low - size : low);
    return isVertical ? DeviceRect{rect.left, start, rect.right, start + size}
                      : DeviceRect{start, rect.top, start + size, rect.bottom};
}

void DrawDropDownArrow(
    PageView pageView, const DeviceRect& rect, int rotation, bool buttonOnLeft, bool buttonOutside)
{
    struct Context {
        PageView pageView;
        DrawContext context;
        ~Context() { PeluViewUserInterface.releasePageViewContext(pageView, context); }
    };
    const Context drawing{pageView, PeluViewUserInterface.acquirePageViewContext(pageView)};
    PeluViewUserInterface.setDrawColors(drawing.context, HostColor(), HostColor());

    // Six lines of 11, 9, 7, 5, 3 and 1 pixels make up the triangle.
    constexpr int longest = 11, lines = 6;
    const DeviceRect square = GetDropDownButtonRect(rect, rotation, buttonOnLeft, buttonOutside);
    const int width = square.right - square.left, height = square.bottom - square.top;
    const bool isVertical = rotation == 90 || rotation == 270;
    const bool isReversed = rotation == 180 || rotation == 270;
    for (int i = 0; i < lines; ++i) {
        // Counting the steps backwards puts the longest line last, which turns the triangle round.
        const int step = isReversed ? lines - 1 - i : i;
        const int length = longest - 2 * i;
        if (isVertical) {
            const int x = square.left + (width - lines) / 2 + step;
            const int y = square.top + (height - longest) / 2 + i;
            PeluViewUserInterface.drawLine(drawing.context, x, y, x, y + length, 1);
        } else {
            // Each line starts one pixel further in and is two shorter, so all stay centered. In a
            // square of 15 the first starts (15 - 11) / 2 = 2 pixels in.
            const int x = square.left + (width - longest) / 2 + i;
            const int y = square.top + (height - lines) / 2 + step;
            PeluViewUserInterface.drawLine(drawing.context, x, y, x + length, y, 1);
        }
    }
}

void InvalidateRectFrame(PageView pageView, const DeviceRect& rect, int width)
{
    const auto [left, top, right, bottom] = rect;
    // Two upright strips and two level ones; they overlap in the corners.
    for (const DeviceRect& side :
        {DeviceRect{left, top, left + width, bottom}, {right - width, top, right, bottom},
            {left, top, right, top + width}, {left, bottom - width, right, bottom}})
        PeluView.invalidateRect(pageView, &side);
}

void DrawAnnotFrame(
    PageView pageView, PDAnnot annotation, const ColorSpec& color, int width, bool styled)
{
    // The drawing color belongs to the page view, so the former one is put back on leaving.
    struct SavedColor {
        PageView pageView;
        HostColor color;
        ~SavedColor() { PeluView.setDrawingColor(pageView, color); }
    };
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    const SavedColor saved{pageView, PeluView.getDrawingColor(pageView)};
    PeluView.setDrawingColor(pageView, ToHostColor(color));
    // The styled frame takes no account of the width asked for.
    if (styled)
        PeluView.drawRectStyled(pageView, rect, 1, nullptr, 0, 0);
    else
        PeluView.drawRectOutline(pageView, rect, static_cast<std::int16_t>(width), nullptr, 0);
}
