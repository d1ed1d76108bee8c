#include "forms/document/xfa_output/base/content/automatic_fonts.h"

#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/captioned_box.h"
#include "forms/xfa/layout/choice_font_size.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

void setMissingSizes(xqTextRegion& region)
{
    xqTextAttr usual;
    usual.setSize({MeasureUnit::point, 12000});
    std::vector<xqTextRange> runs;
    region.collectAttrRuns(runs);
    for (xqTextRange& run : runs) {
        xqTextAttr own;
        run.getTextAttr(own);
        if (own.getSize() <= xqMeasurement())
            run.setTextAttr(usual);
    }
}

}

void FitXFAValueFont(XFALayoutNodeImpl& field)
{
    if (!IsFontSizeZero(field.getFormNode(), XFAFontOf::object))
        return;
    xqTextRegion* const region = GetLayoutNodeTextRegion(&field);
    if (!region)
        return;
    if (IsRichTextEdit(&field))
        return setMissingSizes(*region);
    xqTextAttr attr;
    region->getTextAttr(0, region->getCharCount(), attr);
    if (attr.getSize() > xqMeasurement())
        return; // since its text was laid out
    const xqMeasureRect content = field.getContentExtent();
    AutoSizeFont(
        region, {{}, {}, content.getWidth(), content.getHeight()}, IsMultiLineTextEdit(&field));
}

void FitXFAButtonCaption(XFALayoutNodeImpl& node)
{
    const auto* const box = node.getBoxModel().as<XFABoxModelCaptionableImpl>();
    if (box && box->getCaption() && box->getCaption()->display
        && GetXFATag(PeekXFAChoice(node.getFormNode(), XFATag::ui)) == XFATag::button
        && IsFontSizeZero(node.getFormNode(), XFAFontOf::caption))
        setMissingSizes(box->getCaption()->display->getRegion());
}
