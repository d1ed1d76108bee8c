#include "forms/xfa/layout/choice_font_size.h"

#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"

xqTextRegion* GetLayoutNodeTextRegion(const XFALayoutNode& node)
{
    auto* const content = node ? node->getBoxModel().as<XFABoxModelContentImpl>() : nullptr;
    return content ? content->getTextRegion() : nullptr;
}

void SetLayoutNodeFontSize(const XFALayoutNode& node, const xqMeasurement& size)
{
    SetRegionFontSize(GetLayoutNodeTextRegion(node), size);
}

xqString FindWidestItemText(const XFALayoutNode& node)
{
    xqTextRegion* const region = GetLayoutNodeTextRegion(node);
    auto* const field = region ? dynamic_cast<XFAFieldImpl*>(node->getFormNode().get()) : nullptr;
    if (!field)
        return xqString::getEmpty();
    if (IsFontSizeZero(field, XFAFontOf::object))
        SetRegionFontSize(region, largestChoiceFontSize);
    std::vector<xqString> texts;
    for (std::int32_t index = 0, count = field->getItemCount(); index < count; ++index)
        texts.push_back(field->getDisplayItem(index));
    return FindWidestText(*region, texts);
}

xqMeasurement ComputeChoiceFontSize(
    xqTextRegion* region, const xqMeasureRect& box, const XFALayoutNode& node, bool applies)
{
    const xqMeasurement size = FitChoiceFontSize(region, box, FindWidestItemText(node));
    if (applies)
        SetRegionFontSize(region, size);
    return size;
}
