/*
 * Tells whether a field or group still needs a name from the texts around it, by looking for a
 * tooltip, a spoken text and a caption that is more than a sign.
 */
#include "forms/xfa/template/queries/nameless_fields.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"

bool IsXFACheckBox(XFANodeImpl& node)
{
    return node.getTag() == XFATag::field
        && GetXFATag(PeekXFAChoice(&node, XFATag::ui)) == XFATag::checkButton;
}

bool HasOwnAssist(const XFANode& field)
{
    const XFANode assist = PeekXFAPath(field, {XFATag::assist});
    // Without a speak node its two settings are skipped, and the texts alone decide; one of blanks
    // counts as none.
    XFANodeImpl* const speak = PeekXFAPath(assist, {XFATag::speak});
    return !GetAssistText(assist, XFATag::toolTip).value_or(xqString()).trimBlank().isEmpty()
        || !GetAssistText(assist, XFATag::speak).value_or(xqString()).trimBlank().isEmpty()
        || (speak
            && (speak->getFlag(XFATag::disable)
                || speak->getEnum<XFASpeakPriority>(XFATag::priority) == XFASpeakPriority::name));
}

xqString GetNamingCaption(const XFANode& field)
{
    // A caption of "$" is dropped here, so a field that has nothing else counts as nameless.
    const xqString caption = GetNodeCaptionText(field).trimBlank();
    return IsSign(caption) ? xqString() : caption;
}

bool IsNamelessField(XFANodeImpl& node)
{
    return (node.getTag() == XFATag::field || node.getTag() == XFATag::exclGroup)
        && !HasOwnAssist(&node) && GetNamingCaption(&node).isEmpty();
}
