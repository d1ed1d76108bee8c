/*
 * Reads the texts that a button shows from the XFA node of its field: the caption, or one of the
 * field's items by name. Both ways end in getContentText, where `withFields` matters only to
 * exData content.
 */
#include "forms/fields/push_button/button_widget_xfa.h"

#include "forms/fields/base/field.h"
#include "forms/fields/push_button/button_widget.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/field_values.h"

#include <algorithm>

namespace {

xqString getContentText(const XFANode& content, bool withFields)
{
    return GetXFATag(content) == XFATag::exData ? GetXFAExDataPlainText(content, withFields)
                                                : PeekXFAText(content);
}

}

xqString GetXFACaptionText(const CButtonWidget& widget, bool withFields)
{
    const XFANode caption = PeekXFAPath(widget.getField()->getXFANode(true), {XFATag::caption});
    return getContentText(PeekXFAChoice(caption, XFATag::value), withFields);
}

xqString GetXFAButtonItemText(
    const CButtonWidget& widget, const xqString& itemName, bool withFields)
{
    const XFANode items = GetXFAFieldItems(widget.getField()->getXFANode(true));
    const XFANode item = items ? items->getChildByName(FindAtom(itemName)) : nullptr;
    // The field may have no items, or none of that name; getContentText is asked only for a node
    // that exists.
    return item ? getContentText(item, withFields) : xqString{};
}
