#include "forms/fields/push_button/button_widget_xfa.h"

#include "forms/fields/base/field.h"
#include "forms/fields/push_button/button_widget.h"
#include "forms/xfa/dom/tags.h"
#include "forms/xfa/template/field_values.h"

#include <algorithm>

namespace {

xqString getContentText(const XFANode& content, bool withFields)
{
    return content.getTag() == XFATags::exData ? GetXFAExDataPlainText(content, withFields)
                                               : content.getText();
}

}

xqString GetXFACaptionText(const CButtonWidget& widget, bool withFields)
{
    const XFANode caption = widget.getField()->getXFANode(true).peekElement(XFATags::caption);
    return getContentText(caption.peekElement(XFATags::value).getOneOfChild(false), withFields);
}

xqString GetXFAButtonItemText(
    const CButtonWidget& widget, const xqString& itemName, bool withFields)
{
    const std::vector<XFANode> items
        = GetXFAFieldItems(widget.getField()->getXFANode(true)).getNodes();
    const auto item = std::ranges::find(items, itemName, &XFANode::getName);
    return item == items.end() ? xqString{} : getContentText(*item, withFields);
}
