/*
 * Draws the borders of containers and of field widgets, with the highlights for fields and for
 * required input worked into them. Each method first settles on one look from the form's border
 * and the highlight settings. It then sets contentRect_ and box_, from which drawRectangle or
 * drawRoundBorder draws; the former rectangle is not put back.
 */
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/plain_boxes.h"

namespace {

bool isRequired(XFANodeImpl& formNode)
{
    XFANodeImpl* validate = formNode.peekElement(XFATag::validate);
    return validate && validate->getEnum<XFATestLevel>(XFATag::nullTest) == XFATestLevel::error;
}

XFAEdge requiredEdge(XFARGB colour)
{
    XFAEdge edge = ReadXFAEdge(nullptr);
    edge.thickness = xqMeasurement::of(0.7, MeasureUnit::millimetre);
    edge.colour = colour;
    return edge;
}

}

void DeviceDriver::drawNodeBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl& formNode = *node.getFormNode();
    if (!isNodeRendered(formNode))
        return;
    XFANodeImpl* border = formNode.peekElement(XFATag::border);
    std::optional<XFABorderLook> look;
    if (border && isNodeRendered(*border))
        look = ReadXFABorderLook(*border);
    // A group with a border that is not rendered gets no outline either; one without a border gets
    // it only while the group itself is visible. The outline replaces the border's edges and keeps
    // its fill.
    if (highlightsRequired_ && formNode.getTag() == XFATag::exclGroup && isRequired(formNode)
        && (border ? look.has_value() : getEffectivePresence(formNode) == XFAPresence::visible))
        look = XFABorderLook{.edges = {requiredEdge(requiredHighlightColour)},
            .fill = look ? look->fill : std::nullopt};
    if (!look)
        return;
    contentRect_ = place(node.getMarginExtent(), origin);
    box_ = XFADrawingBox::of(contentRect_);
    drawRectangle(*look);
}

void DeviceDriver::drawWidgetBorder(XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
{
    XFANodeImpl* formNode = getFormNode();
    if (!isField_ || !formNode || !isNodeRendered(*formNode) || !widget_)
        return;
    XFANodeImpl* border = widget_->peekElement(XFATag::border);
    const XFATag kind = widget_->getTag();
    const bool takesHighlights = kind != XFATag::button && kind != XFATag::imageEdit;
    const bool isTinted = takesHighlights && highlightsFields_;
    const bool isOutlined
        = takesHighlights && highlightsRequired_ && isRequired(*node.getFormNode());
    const bool hasBorder = border && isNodeRendered(*border);
    if (!hasBorder && !isTinted && !isOutlined)
        return;

    XFABorderLook look = hasBorder ? ReadXFABorderLook(*border) : XFABorderLook();
    if (isTinted) {
        // An empty list stands for the default edge, as drawRoundBorder shows, so a tint alone
        // would otherwise bring a frame with it.
        if (look.edges.empty())
            look.edges = {{.presence = XFAPresence::hidden}};
        look.fill = XFAFillShape{.colour = fieldHighlightColour};
    }
    // Comes after the tint so that the outline takes over the tinted fill. statesFill has to go
    // along: without it drawRoundBorder would give a disc that is stated to have no fill the
    // default one.
    if (isOutlined)
        look = {.edges = {requiredEdge(requiredHighlightColour)},
            .fill = look.fill,
            .statesFill = look.statesFill};
    const xqMeasureRect extent = node.getWidgetExtent();
    if (extent.isEmpty() && IsXFAContentAbove(node))
        return;
    contentRect_ = place(extent, origin);
    box_ = XFADrawingBox::of(contentRect_);
    // The opacity belongs to the device and would otherwise carry over into whatever it draws
    // next.
    const float opacity = opacity_;
    if (highlightsFields_)
        setOpacity(0.65F);
    if (kind == XFATag::checkButton && widget_->getEnum<XFAShape>(XFATag::shape) == XFAShape::round)
        drawRoundBorder(look);
    else
        drawRectangle(look);
    setOpacity(opacity);
}
