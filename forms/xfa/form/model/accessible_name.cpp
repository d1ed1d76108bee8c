/*
 * Finds the spoken name of a field, exclusion group or subform by trying several text sources in
 * turn and taking the first that has one. The node's speak element can move one source to the
 * front; the node's own name ends the search.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/captions.h"

namespace {

// No value means that this source has nothing to say and the caller goes on. The default case does
// give the node's name, so a priority that lands there skips the other sources.
std::optional<xqString> readSource(XFANodeImpl& node, XFASpeakPriority source)
{
    switch (source) {
    case XFASpeakPriority::custom: {
        XFANodeImpl* speak = PeekXFAPath(&node, {XFATag::assist, XFATag::speak});
        return speak && !speak->getFlag(XFATag::disable) ? PeekXFAWrittenText(speak) : std::nullopt;
    }
    case XFASpeakPriority::toolTip:
        return PeekXFAWrittenText(PeekXFAPath(&node, {XFATag::assist, XFATag::toolTip}));
    case XFASpeakPriority::caption: {
        XFANodeImpl* caption = node.peekElement(XFATag::caption);
        XFANodeImpl* content = caption ? PeekXFAValueContent(*caption) : nullptr;
        auto* exData = castObject<XFAExDataImpl>(content);
        return exData ? exData->getValueText() : PeekXFAWrittenText(content);
    }
    default:
        return node.getName();
    }
}

}

xqString XFAFormModelImpl::getAccessibleName(XFANodeImpl* node)
{
    using enum XFASpeakPriority;
    const XFATag tag = GetXFATag(node);
    if (tag != XFATag::field && tag != XFATag::exclGroup && tag != XFATag::subform)
        return xqString::getEmpty();
    XFANodeImpl* speak = PeekXFAPath(node, {XFATag::assist, XFATag::speak});
    const auto first = speak ? speak->getEnum<XFASpeakPriority>(XFATag::priority) : custom;
    // With priority toolTip the order is toolTip, custom, toolTip, caption. The repeat does no
    // harm, since it is reached only after that source gave nothing.
    for (const XFASpeakPriority source : {first, custom, toolTip, caption})
        if (const auto text = readSource(*node, source))
            return *text;
    return node->getName();
}
