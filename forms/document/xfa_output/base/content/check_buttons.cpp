#include "forms/document/xfa_output/base/content/layout_handlers.h"
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

constexpr std::int32_t stateOff = 2, stateNeutral = 3;
constexpr xqMeasurement markInset(MeasureUnit::point, 1'000);

std::optional<xqString> textOf(XFANodeImpl* content)
{
    switch (GetXFATag(content)) {
    case XFATag::text:
    case XFATag::integer:
    case XFATag::boolean:
    case XFATag::decimal:
        return content->isNull() ? std::nullopt : std::optional(PeekXFAText(content));
    default:
        return xqString::getEmpty();
    }
}

XFADrawingBox inset(const XFADrawingBox& box, const xqMeasurement& by)
{
    return {box.x + by, box.y + by, box.width - by * 2, box.height - by * 2};
}

XFADrawingBox insideOf(const xqMeasureRect& rect, const XFABorderLook& look, bool isRound)
{
    const XFAEdge edge = look.edges.empty() ? ReadXFAEdge(nullptr) : look.edges.front();
    double lines = 0;
    if (IsBevelled(edge.stroke))
        lines = 2;
    else if (look.hand == XFAHand::even || isRound)
        lines = 0.5;
    else if (look.hand == XFAHand::right)
        lines = 1;
    return inset(XFADrawingBox::of(rect), ScaleMeasurement(edge.thickness, lines));
}

XFABorderLook borderOf(const XFANode& widget)
{
    XFANodeImpl* border = PeekXFAPath(widget, {XFATag::border});
    return border ? ReadXFABorderLook(*border) : XFABorderLook();
}

bool isRound(const XFANode& widget)
{
    return widget->getEnum<XFAShape>(XFATag::shape) == XFAShape::round;
}

}

bool DeviceDriver::drawCheckButton(
    XFALayoutNodeImpl& node, const xqMeasurePoint& origin, bool isPressed)
{
    if (!wantsWidgetBorder(node) || !widget_)
        return true;
    if (isPressed) {
        const XFABorderLook look = borderOf(widget_);
        drawCheckButtonShade(
            getPressedColour(look.fill ? look.fill->colour : XFARGB{255, 255, 255}));
    }
    const std::int32_t state = getCheckButtonState(node);
    if (state == stateOff)
        return true;
    const float opacity = opacity_;
    if (state == stateNeutral)
        setOpacity(0.25F);
    const XFAMark mark = widget_->getEnum<XFAMark>(XFATag::mark);
    const bool hasDot = mark == XFAMark::circle || (mark == XFAMark::default_ && isRound(widget_));
    if (hasDot && GetXFATag(node.getFormNode()->getParent()) == XFATag::exclGroup) {
        drawDot();
    } else if (mark == XFAMark::default_ && !hasDot) {
        drawCross();
    } else {
        PAFieldTextHandler handler(*this, node.getFormNode()->getModel());
        drawBoxValue(node, origin, handler, contentRect_.getTopLeft());
    }
    setOpacity(opacity);
    return true;
}

XFARGB DeviceDriver::getPressedColour(XFARGB fill) const
{
    return XFARGB::clamped(fill.red - 64, fill.green - 64, fill.blue - 64);
}

void DeviceDriver::drawCheckButtonShade(XFARGB colour)
{
    const XFADrawingBox box = box_;
    const float opacity = opacity_;
    setOpacity(1);
    box_ = insideOf(contentRect_, borderOf(widget_), isRound(widget_));
    const XFAEdge none{.presence = XFAPresence::hidden};
    const XFAFillShape fill{.colour = colour};
    if (isRound(widget_))
        drawArc(none, fill, XFAHand::even, 0, 360, false);
    else
        drawRectangle(XFABorderLook{.edges = {none}, .fill = fill});
    box_ = box;
    setOpacity(opacity);
}

// The next two look as the fields of other documents draw them: so a form is the same on a page
// that is drawn live and on one with fields.

XFARGB DeviceDriver::getMarkColour() const
{
    auto* const stated = castObject<XFAColorImpl>(
        PeekXFAPath(getFormNode(), {XFATag::font, XFATag::fill, XFATag::color}));
    return stated ? stated->getRGB() : XFARGB();
}

void DeviceDriver::drawDot()
{
    const XFADrawingBox box = box_;
    box_ = inset(XFADrawingBox::of(contentRect_), markInset);
    box_ = inset(box_, std::min(box_.width, box_.height) / 4);
    drawArc({.presence = XFAPresence::hidden}, XFAFillShape{.colour = getMarkColour()},
        XFAHand::even, 0, 360, false);
    box_ = box;
}

void DeviceDriver::drawCross()
{
    const XFADrawingBox box = box_;
    box_ = inset(XFADrawingBox::of(contentRect_), markInset * 2);
    const XFAEdge edge{.thickness{MeasureUnit::point, 1'000}, .colour = getMarkColour()};
    drawLine(edge, XFAHand::even, false, false, true);
    drawLine(edge, XFAHand::even, true, false, true);
    box_ = box;
}

std::int32_t DeviceDriver::getCheckButtonState(XFALayoutNodeImpl& node)
{
    auto* field = castObject<XFAFieldImpl>(node.getFormNode().get());
    if (!field)
        return stateOff;
    const std::optional<xqString> value = textOf(findValue(*field).get());
    const auto items = field->getItemLists(XFAFieldImpl::Items::peek);
    XFANodeImpl* list = items.save ? items.save.get() : items.display.get();
    if (!list || !list->getFirstChild()) {
        constexpr std::pair<const char*, std::int32_t> states[]
            = {{"1", 1}, {"0", stateOff}, {"2", stateNeutral}};
        for (const auto& [text, state] : states)
            if (value && *value == xqString(text))
                return state;
        return stateOff;
    }

    const XFANodeImpl* content = PeekXFAValueContent(*field);
    const auto isValue = [&](const std::optional<xqString>& text) {
        return text == value || (text && value && HoldsXFATextsAlike(content, *text, *value));
    };
    auto* group = castObject<XFAExclGroupImpl>(field->getParent());
    std::int32_t state = 0;
    for (XFANodeImpl* item : list->children()) {
        ++state;
        if (!isValue(textOf(item)))
            continue;
        // The group may say that another member is on.
        if (state == 1 && group && !field->hasCompatibilityFlag(XFACompatibilityFlag::v34Rendering)
            && !isValue(group->getItemValue()))
            continue;
        return state;
    }
    return stateOff;
}
