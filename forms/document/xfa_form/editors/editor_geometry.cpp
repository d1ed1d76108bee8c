/*
 * Converts between the page and the space of a widget, in which text runs from left to right
 * however the field is turned. A page point loses the origin of the active area first and is then
 * turned; the way back does the same in reverse order. The conversions for the focused field use
 * the extent of the widget, so setUpWidgetGeometry has to have sized it before. Those that take a
 * node work the size out from the layout instead and need no focus.
 */
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/properties/rotate.h"

namespace {

// A widget's own space, and that of the page around its area. `size` is the widget's.
xqMeasurePoint toWidget(
    const xqMeasurePoint& point, std::int32_t degrees, const xqMeasureRect& size)
{
    // For a widget 100 wide and 20 high at 90 degrees, the area on the page is 20 wide and 100
    // high. The point (5, 30) in it becomes (100 - 30, 5), which is (70, 5).
    switch (degrees) {
    case 0:
        return point;
    case 90:
        return {size.x1() - point.y, point.x};
    case 180:
        return {size.x1() - point.x, size.y1() - point.y};
    case 270:
        return {point.y, size.y1() - point.x};
    default:
        return {};
    }
}

xqMeasurePoint fromWidget(
    const xqMeasurePoint& point, std::int32_t degrees, const xqMeasureRect& size)
{
    // The exact reverse of toWidget, so a change to one has to be made in the other: (70, 5) in
    // the example there gives (5, 100 - 70), the point (5, 30) again.
    switch (degrees) {
    case 0:
        return point;
    case 90:
        return {point.y, size.x1() - point.x};
    case 180:
        return {size.x1() - point.x, size.y1() - point.y};
    case 270:
        return {size.y1() - point.y, point.x};
    default:
        return {};
    }
}

bool isTurned(std::int32_t degrees)
{
    return degrees == 90 || degrees == 270;
}

xqMeasureRect getArea(const XFALayoutNode& node, XFAHitArea area)
{
    return area == XFAHitArea::widget ? node->getWidgetExtent()
        : area == XFAHitArea::caption ? node->getCaptionExtent()
                                      : node->getNominalExtent();
}

// The size as the widget sees itself: extents are as on the page, so a quarter turn swaps width
// and height. The origin is at zero.
xqMeasureRect getWidgetSize(const XFALayoutNode& node, XFAHitArea area)
{
    const xqMeasureRect extent = getArea(node, area);
    if (isTurned(GetFieldRotation(node).getDegrees()))
        return {{}, {}, extent.getHeight(), extent.getWidth()};
    return {{}, {}, extent.getWidth(), extent.getHeight()};
}

}

xqAngle GetFieldRotation(const XFALayoutNode& node)
{
    const XFANode field = node ? node->getFormNode() : nullptr;
    // Fields and draws are the kinds whose rotation counts; other nodes are taken as upright.
    if (!IsXFAKindOf(field, classFormField) && GetXFATag(field) != XFATag::draw)
        return {};
    const XFAAttribute value = field->peekAttribute(XFATag::rotate);
    auto* const rotate = castObject<XFARotateImpl>(value.get());
    return rotate ? rotate->getAngle() : xqAngle();
}

xqMeasureRect ComputeContentRect(const XFALayoutNode& node)
{
    const xqMeasureRect widget = node->getWidgetExtent();
    const xqMeasureRect content = node->getContentExtent();
    const std::int32_t degrees = GetFieldRotation(node).getDegrees();
    const xqMeasureRect size = getWidgetSize(node, XFAHitArea::widget);
    // Both corners are made relative to the widget before they are turned, as toWidget expects
    // points within the area.
    return {toWidget(content.getTopLeft() - widget.getTopLeft(), degrees, size),
        toWidget(content.getBottomRight() - widget.getTopLeft(), degrees, size)};
}

xqAngle XFAClientEditor::getDisplayRotation(const XFALayoutNode& node) const
{
    const xqAngle sum = GetFieldRotation(node) + manager_.getPageRotation();
    return sum.getDegrees() >= 360 ? xqAngle() : sum;
}

xqMeasurePoint XFAClientEditor::getWidgetOrigin() const
{
    const XFALayoutNode& node = manager_.getFocusLayoutNode();
    if (!node)
        return {};
    // The extent is relative to the node, so the position of the focused node on the page is
    // added.
    return getArea(node, getActiveArea(node)).getTopLeft() + manager_.getFocusPosition();
}

xqMeasurePoint XFAClientEditor::pageToWidgetPoint(const xqMeasurePoint& point) const
{
    return toWidget(point - getWidgetOrigin(),
        GetFieldRotation(manager_.getFocusLayoutNode()).getDegrees(), widget_->getExtent());
}

xqMeasurePoint XFAClientEditor::widgetToPagePoint(const xqMeasurePoint& point) const
{
    return fromWidget(point, GetFieldRotation(manager_.getFocusLayoutNode()).getDegrees(),
               widget_->getExtent())
        + getWidgetOrigin();
}

xqMeasureRect XFAClientEditor::pageToWidgetRect(const xqMeasureRect& rect) const
{
    return {pageToWidgetPoint(rect.getTopLeft()), pageToWidgetPoint(rect.getBottomRight())};
}

xqMeasureRect XFAClientEditor::widgetToPageRect(const xqMeasureRect& rect) const
{
    return {widgetToPagePoint(rect.getTopLeft()), widgetToPagePoint(rect.getBottomRight())};
}

// Works for a node that does not have the focus: position, area, rotation and size all come from
// the node that is passed in.
xqMeasurePoint XFAClientEditor::nodePointToWidgetPoint(
    const XFALayoutNode& node, const xqMeasurePoint& point) const
{
    const XFAHitArea area = getActiveArea(node);
    return toWidget(point - node->getAbsolutePosition() - getArea(node, area).getTopLeft(),
        GetFieldRotation(node).getDegrees(), getWidgetSize(node, area));
}

bool XFAClientEditor::setUpWidgetGeometry()
{
    const XFALayoutNode& node = manager_.getFocusLayoutNode();
    if (!widget_ || !node)
        return false;
    const XFAHitArea area = getActiveArea(node);
    const xqMeasureRect size = getWidgetSize(node, area);
    widget_->setSize(size.getWidth(), size.getHeight());
    // The content rectangle is measured from the widget's extent, so it fits when that is the
    // active area and not a caption or the whole node.
    if (area == XFAHitArea::widget)
        widget_->setContentRect(ComputeContentRect(node));
    return true;
}

bool XFAClientEditor::hitTest(const XFAPagePoint& at) const
{
    const XFALayoutNode& node = manager_.getFocusLayoutNode();
    // Points are relative to their page, so the same coordinates on another page must not count as
    // a hit.
    return node && at.page == manager_.getFocusPageIndex() && hitTestNode(at.point, node);
}

bool XFAClientEditor::hitTestNode(const xqMeasurePoint& point, const XFALayoutNode& node) const
{
    const bool isWidget = getActiveArea(node) == XFAHitArea::widget;
    // An editor that is active on a caption is hit anywhere in the nominal extent, not just on the
    // caption.
    return HitTestLayoutNode(point, node, isWidget ? XFAHitArea::widget : XFAHitArea::nominal);
}
