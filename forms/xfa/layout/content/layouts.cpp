/*
 * Works out how the contents of a form node are to be arranged, and makes the object that arranges
 * them. The node's own attribute is read first and adapted for groups of buttons. Then a default
 * and the exception for older forms are applied, and the result picks the class.
 * XFAPositionLayout::placeChild and XFARowLayout::layoutCell go this way for each child they
 * place, and hand themselves on as the parent.
 */
#include "forms/xfa/layout/content/layouts.h"

#include "forms/xfa/layout/content/position_layout.h"
#include "forms/xfa/layout/content/table_layout.h"
#include "forms/xfa/layout/pass/layout_pass.h"

#include <algorithm>

std::optional<XFALayoutStrategy> GetXFALayoutStrategy(XFANodeImpl& node)
{
    // An empty result is not the same as position: isFlowedCell compares it with the flowed
    // strategies, and it equals none of them.
    if (!node.isValidAttribute(XFATag::layout))
        return std::nullopt;
    const auto strategy = node.getEnum<XFALayoutStrategy>(XFATag::layout);
    if (node.getTag() != XFATag::exclGroup || IsXFARow(node))
        return strategy;
    // Outside a table, the buttons of a group stand beside each other.
    return strategy == XFALayoutStrategy::row  ? XFALayoutStrategy::lrTb
        : strategy == XFALayoutStrategy::rlRow ? XFALayoutStrategy::rlTb
                                               : strategy;
}

XFALayoutStrategy GetEffectiveXFALayoutStrategy(XFANodeImpl& node, const XFALayoutPass& layout)
{
    const auto strategy = GetXFALayoutStrategy(node).value_or(XFALayoutStrategy::position);
    // Older forms may state places in it. Without any, all would stand on one spot.
    return strategy == XFALayoutStrategy::rlTb && HasXFAPlaces(node)
            && layout.isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout)
        ? XFALayoutStrategy::position
        : strategy;
}

bool HasXFAPlaces(XFANodeImpl& container)
{
    // Only direct children count, and one with just an x or just a y is enough. An empty container
    // has no places.
    return std::ranges::any_of(container.children(), [](XFANodeImpl* child) {
        return child->isContainer()
            && (child->isPropertySpecified(XFATag::x) || child->isPropertySpecified(XFATag::y));
    });
}

std::unique_ptr<XFABaseLayout> CreateXFALayout(
    XFALayoutStrategy strategy, XFALayoutPass& layout, XFABaseLayout* parent)
{
    switch (strategy) {
    case XFALayoutStrategy::tb:
    case XFALayoutStrategy::lrTb:
    case XFALayoutStrategy::rlTb:
        return std::make_unique<XFAFlowLayout>(layout, parent);
    case XFALayoutStrategy::table:
        return std::make_unique<XFATableLayout>(layout, parent);
    // Besides position, row and rlRow end here.
    default:
        return std::make_unique<XFAPositionLayout>(layout, parent);
    }
}
