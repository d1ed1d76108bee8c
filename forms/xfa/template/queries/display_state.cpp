/*
 * Translates between a node's presence and relevant properties and the single display state that
 * scripts use. Reading lets the node's own invisibility win, then takes the nearest print
 * restriction on the way up to the root. Writing touches the node alone and sets both properties.
 */
#include "forms/xfa/template/queries/display_state.h"

#include "forms/engine/base/words.h"

XFAPrintRelevance GetPrintRelevance(const XFANode& node)
{
    if (!node || !node->isPropertySpecified(XFATag::relevant))
        return XFAPrintRelevance::unrestricted;
    // The first word about printing decides, so "-print +print" means shownOnly. Under the legacy
    // flag "+print" also ends the search, but as no restriction.
    for (xqString& word : SplitIntoWords(node->getText(XFATag::relevant))) {
        word.trimBlank();
        if (word == "-print")
            return XFAPrintRelevance::shownOnly;
        if (word == "print" || word == "+print")
            return node->hasCompatibilityFlag(XFACompatibilityFlag::legacyPlusPrint)
                ? XFAPrintRelevance::unrestricted
                : XFAPrintRelevance::printedOnly;
    }
    return XFAPrintRelevance::unrestricted;
}

XFAPrintRelevance GetInheritedPrintRelevance(const XFANode& start)
{
    // A node without a restriction can't lift one from above: below a parent with "-print" it is
    // shownOnly too.
    for (XFANodeImpl* node = start.get(); node; node = node->getParent())
        if (const auto own = GetPrintRelevance(node); own != XFAPrintRelevance::unrestricted)
            return own;
    return XFAPrintRelevance::unrestricted;
}

DisplayState GetDisplayState(const XFANode& node)
{
    if (!IsNodeInModel(node))
        return DisplayState::visible;
    if (node->isPropertySpecified(XFATag::presence)
        && node->getEnum<XFAPresence>(XFATag::presence) == XFAPresence::invisible)
        return DisplayState::hidden;
    switch (GetInheritedPrintRelevance(node)) {
    case XFAPrintRelevance::shownOnly:
        return DisplayState::shownOnly;
    case XFAPrintRelevance::printedOnly:
        return DisplayState::printedOnly;
    default:
        return DisplayState::visible;
    }
}

void SetDisplayState(XFANodeImpl& node, DisplayState state)
{
    // Keeps hold of the node through both writes, whatever the first one sets off.
    const XFANode held(&node);
    const bool isHidden = state == DisplayState::hidden;
    node.setEnum(isHidden ? XFAPresence::invisible : XFAPresence::visible, XFATag::presence);
    if (isHidden || state == DisplayState::visible)
        node.setText(""_xq, XFATag::relevant);
    else
        node.setText(
            state == DisplayState::shownOnly ? "-print"_xq : "+print"_xq, XFATag::relevant);
}
