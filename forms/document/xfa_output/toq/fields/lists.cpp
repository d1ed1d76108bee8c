#include "forms/document/xfa_output/toq/fields/list_text_handler.h"
#include "forms/document/xfa_output/toq/fields/live_text_handler.h"
#include "forms/document/xfa_output/toq/fields/shown_list.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/widgets/list_widget.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/values/color_spec.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

xqGfxColour colourOf(const ColorSpec& colour)
{
    const auto part
        = [&](int index) { return std::int64_t{colour.components[index]} * 255 / 0x10000; };
    return {part(0), part(1), part(2), 255};
}

bool isRightToLeft(XFANodeImpl& formNode)
{
    return IsRightToLeftLocale(xqLocaleId(formNode.resolveLocaleName()));
}

}

bool TOQDriver::drawChoiceList(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, const xqMeasurement&)
{
    const xqMeasureRect content = OffsetRect(node.getContentExtent(), origin);
    const bool isListBox = IsXFAListBox(PeekXFAWidget(*node.getFormNode()));
    if (isLive(node) && isListBox) {
        const ClipScope clip(*this, content);
        drawLiveList(node);
        return true;
    }
    if (isListBox) {
        const ClipScope clip(*this, content);
        if (drawsValues)
            drawListBoxValue(node, origin);
        return true;
    }

    const bool hasButton = isScreenOutput(node);
    const bool isRightwards = hasButton && isRightToLeft(*node.getFormNode());
    XFANodeImpl* const para = node.getFormNode()->peekElement(XFATag::para);
    const bool isAtLeft = !para || para->getEnum<XFAHAlign>(XFATag::hAlign) == XFAHAlign::left;
    const xqMeasurement margin = isRightwards && isAtLeft ? DropDownButtonWidth : xqMeasurement();
    {
        const ClipScope clip(*this, content);
        if (isLive(node)) {
            // An editor's text has only the room beside the button.
            PALiveTextHandler handler(*this, node.getFormNode()->getModel(),
                isRightwards ? DropDownButtonWidth : xqMeasurement());
            drawLiveDisplay(node, handler);
        } else {
            const XFALayoutNode shown
                = hasButton && !isRightwards ? layoutBesideButton(node) : XFALayoutNode(&node);
            DeviceDriver::drawChoiceList(*shown, origin, margin);
        }
    }
    if (hasButton) {
        const ClipScope clip(*this, OffsetRect(node.getWidgetExtent(), origin));
        drawDropDownButton(node, origin);
    }
    return true;
}

XFALayoutNode TOQDriver::layoutBesideButton(XFALayoutNodeImpl& node)
{
    auto* const layout = dynamic_cast<XFALayoutPass*>(getLayout());
    if (!layout)
        return &node;
    const XFABoxModel box = CreateXFABoxModel(*node.getFormNode(), layout->getLayoutEnv(), false);
    const bool isSideways = getRotation() % 180 != 0;
    const xqMeasurement none;
    box->setSize(node.getWidth() - (isSideways ? none : DropDownButtonWidth),
        node.getHeight() - (isSideways ? DropDownButtonWidth : none));
    return new XFALayoutNodeImpl(*node.getFormNode(), box);
}

// A strip along the side at which a line ends; the triangle points to where the list opens.
void TOQDriver::drawDropDownButton(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    constexpr auto points
        = [](std::int64_t tenths) { return xqMeasurement(MeasureUnit::point, tenths * 100); };
    const xqMeasureRect widget = OffsetRect(node.getWidgetExtent(), origin);
    const std::int32_t degrees = getRotation();
    const bool isSideways = degrees % 180 != 0;
    const bool isMirrored = isRightToLeft(*node.getFormNode());
    const bool isAtFarSide = (degrees == 0 || degrees == 270) != isMirrored;
    const xqMeasurement inset = points(10);
    const xqMeasurement length = (isSideways ? widget.getWidth() : widget.getHeight()) - inset * 2;
    if (length < inset)
        return;
    const xqMeasurement near = isSideways ? widget.y0() : widget.x0();
    const xqMeasurement far = isSideways ? widget.y1() : widget.x1();
    const xqMeasurement across = isAtFarSide ? far - DropDownButtonWidth / 2 - inset
                                             : near + DropDownButtonWidth / 2 + inset;
    const xqMeasurement along = (isSideways ? widget.x0() : widget.y0()) + inset + length / 2;
    const xqMeasurement half = points(31), rise = points(16);
    // Down for an upright list.
    const bool isForward = degrees == 0 || degrees == 90;
    const xqMeasurement base = isForward ? -rise : rise;
    std::array<xqMeasurePoint, 3> triangle;
    if (isSideways)
        triangle = {
            {{along + base, across + half}, {along - base, across}, {along + base, across - half}}};
    else
        triangle = {
            {{across - half, along + base}, {across, along - base}, {across + half, along + base}}};
    fillPolygon(triangle, {.thickness = points(3), .colour = XFARGB()});
}

// Items that the value selects are highlighted.
void TOQDriver::drawListBoxValue(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    auto* const layout = dynamic_cast<XFALayoutPass*>(getLayout());
    const XFAShownList shown = layout ? LayOutShownList(node, *layout) : XFAShownList{};
    if (!shown.items)
        return;
    PAListSelectTextHandler handler(*this, node.getFormNode()->getModel());
    const xqMeasureRect content = getContentRect();
    if (auto* const box = shown.items->getBoxModel().as<XFABoxModelContentImpl>();
        const xqTextDisplay* const display = box ? box->getTextDisplay() : nullptr) {
        const xqMeasurement width
            = getRotation() % 180 != 0 ? content.getHeight() : content.getWidth();
        for (const std::size_t index : shown.selected) {
            if (index < shown.first || index - shown.first >= display->getLineCount())
                continue;
            const std::size_t line = index - shown.first;
            const xqMeasurement top = display->getLineTop(line);
            handler.selectionRects.push_back(
                OffsetRect({{}, top, width, top + display->getLinesExtent(line, line + 1)},
                    content.getTopLeft()));
        }
    }
    drawListHighlights(handler.selectionRects);
    handler.selectedTextColour = colourOf(GetSelectedTextColor());
    drawBoxValue(*shown.items, origin, handler, content.getTopLeft());
}

void TOQDriver::drawListHighlights(std::span<const xqMeasureRect> rects)
{
    // Half of the border lies over the items.
    std::optional<ClipScope> insideBorder;
    if (XFANodeImpl* const border
        = getWidget() ? getWidget()->peekElement(XFATag::border) : nullptr;
        border && getNode()) {
        xqMeasurement inset;
        for (const XFAEdge& edge : ReadXFABorderLook(*border).edges)
            if (edge.presence == XFAPresence::visible)
                inset = std::max(inset, edge.thickness / 2);
        const xqMeasureRect widget = OffsetRect(getNode()->getWidgetExtent(),
            getContentRect().getTopLeft() - getNode()->getContentExtent().getTopLeft());
        insideBorder.emplace(*this,
            xqMeasureRect(widget.x0() + inset, widget.y0() + inset, widget.x1() - inset,
                widget.y1() - inset));
    }
    const XFADrawingBox before = getBox();
    for (const xqMeasureRect& rect : rects) {
        setBox(XFADrawingBox::of(turnWithText(rect)));
        drawRectangle(XFABorderLook{.edges = {XFAEdge{.presence = XFAPresence::hidden}},
            .fill = XFAFillShape{.colour = XFARGB::of(colourOf(GetSelectionColor()))}});
    }
    setBox(before);
}

void TOQDriver::drawLiveList(XFALayoutNodeImpl& node)
{
    auto* const list = dynamic_cast<xqListWidget*>(&live_->widget);
    if (!list)
        ThrowEngineError(EngineError::internal);
    // A scroll bar at the left takes its room from the lines.
    const xqMeasurement offset = list->hasScrollBar() && isRightToLeft(*node.getFormNode())
        ? list->getScrollBarWidth()
        : xqMeasurement();
    PAListSelectTextHandler handler(*this, node.getFormNode()->getModel(), offset);
    const xqMeasurePoint place
        = getContentRect().getTopLeft() - list->getContentRect().getTopLeft();
    for (const std::int32_t index : list->getSelection())
        handler.selectionRects.push_back(OffsetRect(list->getEntryRect(index, false), place));
    drawListHighlights(handler.selectionRects);
    handler.selectedTextColour = colourOf(GetSelectedTextColor());
    drawLiveDisplay(node, handler);
}
