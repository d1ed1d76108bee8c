#include "forms/document/xfa_output/toq/fields/live_text_handler.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/widgets/matrix_barcode_box.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/layout_pass.h"

#include <algorithm>
#include <array>

// The values of fields, and of the one that is being edited what its editor shows.

bool TOQDriver::drawCheckButton(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool isPressed)
{
    if (isLive(node))
        if (const auto* const button = dynamic_cast<const xqButtonWidget*>(&live_->widget))
            isPressed = button->isPressed();
    return DeviceDriver::drawCheckButton(node, origin, isPressed);
}

bool TOQDriver::drawPasswordEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (isLive(node)) {
        drawLiveText(node, origin, false);
        return true;
    }
    return DeviceDriver::drawPasswordEdit(node, origin);
}

bool TOQDriver::drawTextEdit(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    if (isLive(node)) {
        drawLiveText(node, origin, true);
        return true;
    }
    return DeviceDriver::drawTextEdit(node, origin);
}

bool TOQDriver::drawGraphic(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    const auto* const symbol = node.getBoxModel().as<XFABoxModelPMDBarcodeImpl>();
    if (isLive(node))
        drawLiveText(node, origin, false);
    else if (symbol && symbol->hasEncodingError())
        drawSymbolPlaceholder();
    else
        DeviceDriver::drawGraphic(node, origin);
    return true;
}

void TOQDriver::drawLiveText(XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool hasComb)
{
    if (hasComb)
        drawCombDividers(node, origin); // on the border, which the clip cuts off
    const ClipScope clip(*this, OffsetRect(node.getContentExtent(), origin));
    PALiveTextHandler handler(*this, node.getFormNode()->getModel());
    drawLiveDisplay(node, handler);
}

void TOQDriver::drawLiveDisplay(XFALayoutNodeImpl& node, XFALayoutHandler& handler)
{
    auto* const layout = dynamic_cast<XFALayoutPass*>(getLayout());
    const xqMeasurePoint place = getContentRect().getTopLeft();
    if (live_->text && layout)
        (live_->env ? *live_->env : layout->getLayoutEnv())
            .renderTextDisplay({.handler = handler, .origin = place}, live_->text,
                node.getBoxModel() ? node.getBoxModel()->getRotation() : 0);
    else
        DeviceDriver::drawBoxValue(node, place, handler, place);
}

// People can do something about it only where they can type.
bool TOQDriver::isContentOverflowing(XFALayoutNodeImpl& node)
{
    constexpr std::array kinds{
        XFATag::dateTimeEdit, XFATag::numericEdit, XFATag::passwordEdit, XFATag::textEdit};
    return showsOverflow && target != TOQTarget::print && wasInteractive_ && !live_
        && editedNode != &node && isField() && getInheritedPresence() == XFAPresence::visible
        && getInheritedAccess().value_or(XFAAccess::open) == XFAAccess::open
        && std::ranges::count(kinds, GetXFATag(getWidget())) > 0
        && DeviceDriver::isContentOverflowing(node);
}

// A plus in a black square, in the corner at which the text goes on.
void TOQDriver::drawOverflowIndicator(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    constexpr auto points
        = [](std::int64_t count) { return xqMeasurement(MeasureUnit::point, count * 1000); };
    const xqMeasurement largest = points(7);
    const xqMeasureRect whole = OffsetRect(node.getNominalExtent(), origin);
    const xqMeasureRect content = OffsetRect(node.getContentExtent(), origin);
    const xqMeasurement smaller = std::min(whole.getWidth(), whole.getHeight());
    const bool hasPlus = smaller >= largest;
    const xqMeasurement size = hasPlus ? std::min(smaller / 2, largest) : smaller;
    const std::int32_t degrees = node.getBoxModel() ? node.getBoxModel()->getRotation() : 0;
    const auto inside
        = [&](const xqMeasurement& place, const xqMeasurement& first, const xqMeasurement& last) {
              if (place < first)
                  return first;
              return place + size > last ? last - size - points(1) : place;
          };
    const xqMeasurement x
        = inside(degrees == 180 || degrees == 270 ? content.x0() : content.x1() - size, whole.x0(),
            whole.x1());
    const xqMeasurement y
        = inside(degrees == 90 || degrees == 180 ? content.y0() : content.y1() - size, whole.y0(),
            whole.y1());

    const XFADrawingBox before = getBox();
    setBox({x, y, size, size});
    drawRectangle(
        XFABorderLook{.edges = {ReadXFAEdge(nullptr)}, .fill = XFAFillShape{.colour = XFARGB()}});
    if (hasPlus) {
        XFAEdge stroke = ReadXFAEdge(nullptr);
        stroke.colour = XFARGB{255, 255, 255};
        setBox({x + points(1), y + points(3), points(4), {}});
        drawLine(stroke, XFAHand::even, false, false, true);
        setBox({x + points(3), y + points(1), {}, points(4)});
        drawLine(stroke, XFAHand::even, false, false, true);
    }
    setBox(before);
}
