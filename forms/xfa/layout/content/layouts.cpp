#include "forms/xfa/layout/content/layouts.h"

#include "forms/xfa/layout/content/position_layout.h"
#include "forms/xfa/layout/content/table_layout.h"
#include "forms/xfa/layout/pass/layout_pass.h"

std::optional<XFALayoutStrategy> GetXFALayoutStrategy(XFANodeImpl& node)
{
    return node.isValidAttribute(XFATag::layout)
        ? std::optional(node.getEnum<XFALayoutStrategy>(XFATag::layout))
        : std::nullopt;
}

XFALayoutStrategy GetEffectiveXFALayoutStrategy(XFANodeImpl& node, const XFALayoutPass& layout)
{
    const auto strategy = GetXFALayoutStrategy(node).value_or(XFALayoutStrategy::position);
    return strategy == XFALayoutStrategy::rlTb
            && layout.isCompatibilityFlagSet(XFACompatibilityFlag::v32Layout)
        ? XFALayoutStrategy::position
        : strategy;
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
    default:
        return std::make_unique<XFAPositionLayout>(layout, parent);
    }
}
