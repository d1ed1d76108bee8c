/*
 * Reads a button's caption and its item texts from the XFA node of its field, following the path
 * to the content and giving an empty string where an item isn't found.
 */
#include "forms/fields/kinds/push_button/button_widget_xfa.h"

#include "forms/fields/base/field.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/ex_data.h"

#include <algorithm>

namespace {

xqString getContentText(const XFANode& content, bool asXML)
{
    // Only exData can hold markup; other content gives its plain text whatever `asXML` says.
    auto* exData = castObject<XFAExDataImpl>(content.get());
    return exData ? exData->getValueText({.asXML = asXML}) : PeekXFAText(content);
}

}

xqString GetXFACaptionText(const CButtonWidget& widget, bool asXML)
{
    const XFANode caption = PeekXFAPath(widget.getField()->getXFANode(true), {XFATag::caption});
    return getContentText(PeekXFAChoice(caption, XFATag::value), asXML);
}

xqString GetXFAButtonItemText(const CButtonWidget& widget, const xqString& itemName, bool asXML)
{
    const XFANode items = PeekXFAPath(widget.getField()->getXFANode(true), {XFATag::items});
    const XFANode item = items ? items->getChildByName(FindAtom(itemName)) : nullptr;
    return item ? getContentText(item, asXML) : xqString{};
}
