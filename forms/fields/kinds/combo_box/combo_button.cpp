/*
 * Draws the arrow button of a combo box, tells whether a point hits it and works out how much room
 * it takes from the text. The button has a fixed size on the screen, while text insets are in page
 * units, so its width is converted for the page view. Rotation and reading direction decide which
 * inset makes way.
 */
#include "forms/fields/kinds/combo_box/combo_button.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/push_button/button_edit_handler.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/page_drawing.h"

namespace {

int rotationOnPage(CWidget& widget)
{
    return GetRotationRelativeToPage(
        widget.getAnnot(), widget.getRotation(), widget.getPageIndex());
}

// The side at which the text ends.
Fixed& trailingInset(FixedRect& insets, int rotation, bool isRightToLeft)
{
    // Right-to-left text ends on the opposite side, half a turn away: 270 degrees become 450 % 360
    // = 90, the top. The result refers into the given rectangle, so callers can change the inset
    // through it.
    switch ((rotation + (isRightToLeft ? 180 : 0)) % 360) {
    case 90:
        return insets.top;
    case 180:
        return insets.left;
    case 270:
        return insets.bottom;
    default:
        return insets.right;
    }
}

}

void DrawComboButton(PageView pageView, CWidget& widget)
{
    DrawDropDownArrow(pageView, GetRectInsideBorder(pageView, widget), rotationOnPage(widget),
        widget.isRightToLeft(), false);
}

// The border beside the button counts as a part of it.
bool IsPointOnComboButton(PageView pageView, CWidget& widget, std::int32_t x, std::int32_t y)
{
    const DeviceRect outer = PeluView.getAnnotRect(pageView, widget.getAnnot());
    const DeviceRect inner = GetRectInsideBorder(pageView, widget);
    const DeviceRect button
        = GetDropDownButtonRect(inner, rotationOnPage(widget), widget.isRightToLeft(), false);
    // With the widget at 0 to 100 and its inside at 2 to 98, a button that ends at 98 takes clicks
    // up to 98 + 100 - 98 = 100.
    return x >= button.left && x <= button.right + outer.right - inner.right
        && y >= button.top - (inner.top - outer.top)
        && y <= button.bottom + outer.bottom - inner.bottom;
}

Fixed ComboButtonWidth(PageView pageView)
{
    constexpr int size = GetDropDownButtonSize();
    // The size is in pixels, so the page width shrinks as the view is enlarged: at twice the zoom
    // it is half as much.
    return widthOf(PeluView.deviceRectToPage(pageView, {0, 0, size, size}));
}

Fixed ComboTextAreaShrink(PageView pageView, CWidget& widget, const TextEditParams& params)
{
    const bool isRightToLeft = widget.isRightToLeft();
    const Fixed needed = ComboButtonWidth(pageView);
    FixedRect insets = params.insets;
    const Fixed inset = trailingInset(insets, params.rotation, isRightToLeft);
    const bool endsThere
        = params.attrs.hAlign == (isRightToLeft ? TextEditAttrs::left : TextEditAttrs::right);
    const Fixed margin = isRightToLeft ? params.attrs.marginLeft : params.attrs.marginRight;
    // The existing inset counts towards the button: 15 needed and 2 present leave 13. Text aligned
    // to the button's side also counts its margin, so 2 + 14 is enough and nothing is taken away.
    return endsThere && inset + margin >= needed ? 0 : needed - inset;
}

FixedRect InsetsBesideComboButton(PageView pageView, CWidget& widget, const TextEditParams& params)
{
    FixedRect insets = params.insets;
    // Unless the shrink is 0, the inset ends up exactly as wide as the button: 2 + 13 = 15.
    trailingInset(insets, params.rotation, widget.isRightToLeft())
        += ComboTextAreaShrink(pageView, widget, params);
    return insets;
}
