/*
 * Turns the margins, borders, rotation and size attributes of a form node into the plain numbers
 * that layout works with. ReadXFABoxSettings gathers all but the sizes and passes them through
 * ShareXFABoxSettings, which may answer an equal object from an earlier box. ReadXFASizeRange
 * reads one axis at a time and shares nothing. Lengths stated in the form pass through
 * GetXFABoxLength, so that sums made of them later start from bounded values.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/layout_box.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/properties/margin.h"
#include "forms/xfa/template/properties/rotate.h"

#include <array>
#include <cmath>

// Keeps the sign and cuts the size to maxXFABoxLength, which is compared in thousandths of a
// point. The length is converted to the result's unit when it is below that limit, so a huge one
// is replaced before any conversion.
xqMeasurement GetXFABoxLength(const xqMeasurement& length)
{
    constexpr std::int64_t longest = maxXFABoxLength;
    const double thousandths = length.toUnits(MeasureUnit::point) * 1000;
    if (std::abs(thousandths) < double(longest))
        return {MeasureUnit::inch, length.getValueIn(MeasureUnit::inch)};
    return {MeasureUnit::inch, thousandths < 0 ? -longest : longest};
}

// What a box reads of its form node once. A table has few different settings and many cells, so
// boxes whose settings are equal share them.
namespace {

// The insets that `margin` states inside that element; with `isWanted`, also where nobody states
// one.
XFAInsets insetsOf(XFANodeImpl* owner, bool isWanted)
{
    if (!owner)
        return {};
    auto* margin = castObject<XFAMarginImpl>(isWanted ? owner->peekElementOrDefault(XFATag::margin)
                                                      : owner->peekElement(XFATag::margin));
    if (!margin)
        return {};
    // The margin gives top, right, bottom, left, while XFAInsets starts at the left. All four have
    // one type, so a wrong order here would still compile.
    const auto [top, right, bottom, left] = margin->getInsets();
    return {GetXFABoxLength(left), GetXFABoxLength(top), GetXFABoxLength(right),
        GetXFABoxLength(bottom)};
}

// Whether it is a widget whose text keeps a distance from its border.
bool hasOwnMargin(const XFANodeImpl* widget)
{
    using enum XFATag;
    switch (widget ? widget->getTag() : none) {
    case textEdit:
    case numericEdit:
    case checkButton:
    case dateTimeEdit:
    case signature:
    case passwordEdit:
    case imageEdit:
    case choiceList:
        return true;
    default:
        return false;
    }
}

// Raises `thickest` in place to the thickest of the first `most` edges and stops at the first
// missing one. A null owner leaves it as it was, so callers can pass an absent border.
void widenBy(xqMeasurement& thickest, XFANodeImpl* owner, std::size_t most = 4)
{
    for (std::size_t i = 0; owner && i < most; ++i) {
        XFANodeImpl* edge = owner->peekElement(XFATag::edge, i);
        if (!edge)
            return;
        thickest = std::max(thickest, GetXFABoxLength(edge->getMeasurement(XFATag::thickness)));
    }
}

xqMeasurement thickestEdgeOf(XFANodeImpl& formNode, XFANodeImpl* widget)
{
    xqMeasurement thickest;
    widenBy(thickest, formNode.peekElement(XFATag::border));
    widenBy(thickest, widget ? widget->peekElement(XFATag::border) : nullptr);
    if (formNode.getTag() != XFATag::draw)
        return thickest;
    XFANodeImpl* shape = PeekXFAValueContent(formNode);
    const XFATag kind = GetXFATag(shape);
    if (kind == XFATag::rectangle)
        widenBy(thickest, shape);
    // These shapes are one stroke, so further edges do not count.
    if (kind == XFATag::arc || kind == XFATag::line)
        widenBy(thickest, shape, 1);
    if (kind == XFATag::line && !shape->peekElement(XFATag::edge))
        thickest = std::max(thickest, xqMeasurement(MeasureUnit::inch, 500)); // the default
    return thickest;
}

std::int32_t degreesOf(XFANodeImpl& formNode)
{
    const XFAAttribute value = formNode.peekAttribute(XFATag::rotate);
    auto* rotate = castObject<XFARotateImpl>(value.get());
    // The remainder keeps its sign: 450 becomes 90, and -90 stays -90.
    return rotate ? rotate->getAngle().getDegrees() % 360 : 0;
}

}

xqRef<const XFABoxSettings> ReadXFABoxSettings(XFANodeImpl& formNode)
{
    const bool isLeaf = formNode.getTag() == XFATag::field || formNode.getTag() == XFATag::draw;
    XFANodeImpl* widget = isLeaf ? PeekXFAWidget(formNode) : nullptr;
    XFANodeImpl* caption = isLeaf ? formNode.peekElement(XFATag::caption) : nullptr;
    XFANodeImpl* border = formNode.peekElement(XFATag::border);
    auto own = makeRef<XFABoxSettings>();
    own->margin = insetsOf(&formNode, false);
    // A mark has its size, whatever distance a text would keep.
    if (hasOwnMargin(widget) && widget->getTag() != XFATag::checkButton)
        own->widgetMargin = insetsOf(widget, true);
    own->captionMargin = insetsOf(caption, true);
    own->borderMargin = insetsOf(border, false);
    // Not the same choice as for widgetMargin above: a check button counts here, and the widget of
    // a draw does not.
    if (formNode.getTag() == XFATag::field && hasOwnMargin(widget)
        && widget->getTag() != XFATag::imageEdit)
        own->widgetBorderMargin = insetsOf(widget->peekElement(XFATag::border), false);
    own->edgeInflation = thickestEdgeOf(formNode, widget);
    own->degrees = isLeaf ? degreesOf(formNode) : 0;
    // From here on other boxes may hold the same object, so nothing may change it after this call.
    return ShareXFABoxSettings(own);
}

// Compares with the last 32 distinct settings and, when none is equal, overwrites the oldest
// entry. Boxes that hold an overwritten one keep it alive through their own references. The answer
// may be another object than `own`.
xqRef<const XFABoxSettings> ShareXFABoxSettings(const xqRef<XFABoxSettings>& own)
{
    static std::array<xqRef<const XFABoxSettings>, 32> recent;
    static std::size_t next = 0;
    for (const auto& known : recent)
        if (known && *known == *own)
            return known;
    recent[next++ % recent.size()] = own;
    return own;
}

XFASizeRange ReadXFASizeRange(XFANodeImpl& formNode, bool ofWidth, bool isGrowable)
{
    // An absent attribute differs from a stated 0: a width of 0 fixes the box at 0, and a missing
    // one lets the minimum take its place. Negative lengths become 0.
    const auto read = [&](XFATag tag) -> std::optional<xqMeasurement> {
        if (!formNode.isPropertySpecified(tag))
            return std::nullopt;
        return std::max(xqMeasurement(), GetXFABoxLength(formNode.getMeasurement(tag)));
    };
    const auto minimum = read(ofWidth ? XFATag::minW : XFATag::minH);
    const auto fixed = read(ofWidth ? XFATag::w : XFATag::h);
    XFASizeRange range;
    if (!isGrowable) {
        // With no width but a minimum of 2 inches, a box that cannot grow is fixed at 2 inches;
        // with neither, at 0.
        range.fix(fixed ? *fixed : minimum.value_or(xqMeasurement()));
        return range;
    }
    const auto maximum = read(ofWidth ? XFATag::maxW : XFATag::maxH);
    range.isGrowable = true;
    range.minimum = minimum.value_or(xqMeasurement());
    range.maximum = maximum.value_or(xqMeasurement());
    range.isUnbounded = range.maximum.getValue() == 0; // as without one
    return range;
}
