/*
 * Returns the first text about a field that isn't blank, or else its name.
 */
#include "forms/xfa/template/queries/known_name.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/labels.h"

xqString GetXFAKnownName(const XFANode& field)
{
    const XFANode assist = PeekXFAPath(field, {XFATag::assist});
    for (const xqString& name :
        {GetNodeCaptionText(field), GetAssistText(assist, XFATag::toolTip).value_or(xqString()),
            GetAssistText(assist, XFATag::speak).value_or(xqString()), GetXFALabel(field)})
        if (!xqString(name).trimBlank().isEmpty())
            return name;
    return xqString(field->getName());
}
