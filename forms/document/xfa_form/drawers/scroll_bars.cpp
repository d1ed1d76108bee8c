/*
 * Paints the scroll bars of the edited field straight onto the page view. A walk through the
 * editor's widget tree first gathers the scrollable bars with their offsets; the rectangles of
 * each then go from the bar to the editor's widget, the page and the device. The track is filled
 * first, since its white would cover arrows and thumb, which are built as appearances of their own
 * and copied into place.
 */
#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/drawers/widget_drawer.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/scroll_bar.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/textedit/scrollbar/appearances.h"
#include "forms/fields/textedit/scrollbar/offscreen_port.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr ColorSpec white{ColorSpec::rgb, {fixedOne, fixedOne, fixedOne}};
constexpr ColorSpec black{ColorSpec::rgb};

struct ShownBar {
    const xqScrollWidget& bar;
    xqMeasurePoint origin; // in the editor's widget
};

// Also those of its parts, unless these are closed. There may be nothing to scroll.
void findBars(const xqWidget& widget, const xqMeasurePoint& origin, std::vector<ShownBar>& found)
{
    const auto* const composite = dynamic_cast<const xqCompositeWidget*>(&widget);
    if (const auto* const bar = dynamic_cast<const xqScrollWidget*>(&widget)) {
        if (bar->isScrollable())
            found.push_back({*bar, origin});
    } else if (composite && widget.isActive()) {
        // Offsets add up on the way down: a bar at (10, 5) in a part that stands at (20, 30) is
        // recorded at (30, 35). A bar ends its branch, even if it is itself a composite.
        for (std::size_t i = 0; i < composite->getChildCount(); ++i) {
            xqMeasurePoint place;
            const xqWidget* const child = composite->getChild(i, &place);
            findBars(*child, origin + place, found);
        }
    }
}

}

void piTOQWidgetDrawer::drawScrollBars(PageView pageView, const XFAClientEditor& editor)
{
    std::vector<ShownBar> bars;
    findBars(*editor.getWidget(), {}, bars);
    if (bars.empty())
        return;
    // Acquired only once there is a bar to draw; the guard gives it back however the function is
    // left.
    const DrawContext context = PeluViewUserInterface.acquirePageViewContext(pageView);
    const AtEnd release([&] { PeluViewUserInterface.releasePageViewContext(pageView, context); });
    const CosDoc scratch = GetFontScratchDoc(display_.getForm().getDocument());
    const std::int32_t rotation
        = editor.getDisplayRotation(editor.getManager().getFocusLayoutNode()).getDegrees();
    for (const auto& [bar, origin] : bars) {
        const auto place = [&](const xqMeasureRect& rect) {
            return display_.xfaRectToDevice(
                pageView, editor.widgetToPageRect(OffsetRect(rect, origin)));
        };
        // The size before it is turned.
        const auto sizeOf = [&](const DeviceRect& rect) {
            // The appearance gets its size upright and the rotation separately, so a quarter turn
            // swaps the sides: 60 by 12 on the device at 90 degrees is passed as 12 by 60.
            const std::int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
            return IntRectToFixedRect(rotation % 180 == 0 ? DeviceRect{0, 0, width, height}
                                                          : DeviceRect{0, 0, height, width});
        };
        const auto draw = [&](CosObj look, const DeviceRect& rect) {
            OffscreenPort::of(look, pageView, rect).copyTo(context, rect);
        };
        const DeviceRect track = place(bar.getExtent());
        // A track without any device pixels leaves out the whole bar, arrows and thumb too.
        if (track.right <= track.left || track.bottom <= track.top)
            continue;
        PeluViewUserInterface.setDrawColors(context, ToHostColor(white), ToHostColor(white));
        PeluViewUserInterface.fillRect(context, track);
        PeluViewUserInterface.setDrawColors(context, ToHostColor(black), ToHostColor(black));
        PeluViewUserInterface.frameRect(context, InsetIntRect(track, 1, 1));
        for (const bool isUp : {true, false}) {
            const DeviceRect arrow = place(isUp ? bar.getUpArrowRect() : bar.getDownArrowRect());
            draw(MakeArrowAppearance(sizeOf(arrow), white, white, black, rotation, isUp, scratch),
                arrow);
        }
        if (!bar.hasThumb())
            continue;
        constexpr std::int32_t shortestWithGrip = 18;
        const DeviceRect thumb = place(bar.getThumbRect());
        // Measured along the direction of scrolling, which lies across the device after a quarter
        // turn. A length of 17 sets the flag for a short thumb, 18 doesn't.
        const std::int32_t length
            = rotation % 180 == 0 ? thumb.bottom - thumb.top : thumb.right - thumb.left;
        draw(MakeThumbAppearance(
                 sizeOf(thumb), white, black, rotation, length < shortestWithGrip, scratch),
            thumb);
    }
}
