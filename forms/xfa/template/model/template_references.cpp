/*
 * Changes what the references in a template say, in two separate walks over its nodes.
 * convertLegacyReferences turns the expressions of break, overflow and bookend nodes into "#id",
 * choosing by tag and attribute the node from which they are resolved. checkVersionCompliance
 * sends the addresses in usehref, archive, href and XHTML links through a ReferenceMappings and
 * writes back those that come out different. Both walks recurse over a snapshot of the children,
 * so that edits on the way down don't disturb the loop.
 */
#include "forms/xfa/template/model/template_references.h"

#include "forms/xfa/dom/model/reference_mapper.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/model/template_model.h"

namespace {

void convertReferencesBelow(XFANodeImpl& start)
{
    using enum XFATag;
    const auto convert = [&](std::initializer_list<XFATag> attributes, XFANodeImpl* context) {
        for (const XFATag attribute : attributes)
            ConvertSOMReferenceToID(start, attribute, context);
    };
    switch (start.getTag()) {
    case bookend:
    case overflow:
        convert({target, leader, trailer}, start.getParent());
        break;
    case break_:
        // These two are resolved from the page set, the others from the parent. Where no page set
        // is found the context is null, and ConvertSOMReferenceToID then keeps the expression and
        // logs it.
        convert({afterTarget, beforeTarget}, FindEnclosingPageSet(start));
        convert({overflowTarget, overflowLeader, overflowTrailer, bookendLeader, bookendTrailer},
            start.getParent());
        break;
    case breakAfter:
    case breakBefore:
        convert({target, leader, trailer}, FindEnclosingPageSet(start));
        break;
    default:
        break;
    }
    for (const XFANode& child : start.children().snapshot())
        convertReferencesBelow(*child);
}

// The text with its front mapped; nothing when that stays as it is.
std::optional<xqString> mapFront(ReferenceMappings& mappings, XFANodeImpl& node, XFATag attribute,
    const xqString& text, std::optional<std::size_t> end)
{
    // With "a.xdp#b" and an end of 5 the front is "a.xdp"; mapped to "c.xdp" it gives "c.xdp#b".
    // Without an end the whole text is mapped.
    const xqString front = text.substring(0, end.value_or(text.length()));
    const xqString& mapped = mappings.map(node, attribute, front);
    if (mapped == front)
        return std::nullopt;
    return ConcatStrings(mapped, text.view().substr(front.length()));
}

void rewriteAttributes(ReferenceMappings& mappings, XFANodeImpl& node)
{
    const auto rewrite = [&](XFATag attribute) {
        const xqString text = node.getText(attribute);
        const auto end = attribute == XFATag::usehref ? text.findChar('#') : std::nullopt;
        if (const auto mapped = mapFront(mappings, node, attribute, text, end))
            node.setText(*mapped, attribute);
    };
    if (node.isPropertySpecified(XFATag::usehref))
        rewrite(XFATag::usehref);
    // A specified archive shuts out href, even when the classId keeps the archive itself from
    // being mapped.
    if (node.isPropertySpecified(XFATag::archive)) {
        if (node.getText(XFATag::classId) == xfaSWFPlayerClassId)
            rewrite(XFATag::archive);
    } else if (node.isPropertySpecified(XFATag::href))
        rewrite(XFATag::href);
}

void rewriteLinks(ReferenceMappings& mappings, XFANodeImpl& node, xqElementImpl& body)
{
    for (const xqElement& link : body.getElementsByTagNameNS(body.getNamespaceURI(), "a"_xa)) {
        xqAttrImpl* href = link->getAttributeNodeNS(""_xa, "href"_xa);
        if (!href)
            continue;
        const xqString text = href->getNodeValue();
        // A '?' wins over a '#', so the front is "p.html" in "p.html?x=1#y" as well as in
        // "p.html#y".
        const auto query = text.findChar('?');
        if (const auto mapped
            = mapFront(mappings, node, XFATag::href, text, query ? query : text.findChar('#')))
            href->setNodeValue(*mapped);
    }
}

void rewriteReferences(ReferenceMappings& mappings, XFANodeImpl& node)
{
    if (node.getTag() == XFATag::hashXHTML && node.getXMLElement())
        rewriteLinks(mappings, node, *node.getXMLElement());
    else if (node.isKindOf(XFAProtoableNodeImpl::classId))
        rewriteAttributes(mappings, node);
    for (const XFANode& child : node.children().snapshot())
        rewriteReferences(mappings, *child);
}

}

XFAProtoableNodeImpl* ResolveSubformReference(
    XFANodeImpl& node, const xqString& reference, XFANodeImpl& context, const SOMOptions& options)
{
    return node.resolveNodeReference(
        XFATag::subform, XFATag::subformSet, context, reference, options);
}

XFANodeImpl* FindEnclosingPageSet(XFANodeImpl& start)
{
    // Subforms whose page set is missing or still a default are passed over, and the search goes
    // on upwards.
    for (XFANodeImpl* node = &start; node; node = node->getParent())
        if (node->getTag() == XFATag::subform)
            if (XFANodeImpl* pages = node->getChildByTag(XFATag::pageSet, 0);
                pages && !pages->isDefault(XFAInherit::yes))
                return pages;
    return nullptr;
}

void ConvertSOMReferenceToID(XFANodeImpl& node, XFATag attribute, XFANodeImpl* context)
{
    xqString expression = GetXFAObjectString(node.peekAttribute(attribute).get());
    // Text that was already converted starts with '#', so a second run passes over it.
    if (expression.isEmpty() || expression.view().starts_with('#'))
        return;
    // "som($.a)" has 8 characters; the 8 - 5 = 3 from index 4 on are "$.a".
    if (expression.view().starts_with("som(") && expression.view().ends_with(')'))
        expression = expression.substring(4, expression.length() - 5);
    const XFATree found = context ? context->resolveNode(expression) : nullptr;
    // A result that isn't a node counts as dangling too. The attribute then keeps its text.
    if (auto* target = castObject<XFANodeImpl>(found.get()))
        node.setText(ConcatStrings("#"_xq, target->getOrCreateID()), attribute);
    else
        node.logError(MakeXFAError(
            XFAError::danglingReference, {expression, node.getSOMExpression()}, xfaWarning));
}

void XFATemplateModelImpl::convertLegacyReferences(XFAVersion version)
{
    // A version of 0 stands for the model's own: with a model at 30 it converts nothing, while 20
    // converts whatever the model's version is.
    if ((version ? version : getVersion()) <= 25)
        convertReferencesBelow(*this);
}

bool XFATemplateModelImpl::checkVersionCompliance(ReferenceMapper& target)
{
    // One ReferenceMappings serves the whole walk. The base class runs after it, on the rewritten
    // references, and its result is the one returned.
    ReferenceMappings mappings(target);
    rewriteReferences(mappings, *this);
    return XFAModelImpl::checkVersionCompliance(target);
}
