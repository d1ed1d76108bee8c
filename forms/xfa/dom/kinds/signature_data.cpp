/*
 * Shows an XML signature and the elements inside it as nodes that share one tag, dSigData. Their
 * names, attributes and text are read from the XML on each call, and scripts reach them through
 * getSigned and getAttribute. CreateXFADSigData decides which elements get a node and has the
 * model load what is inside.
 */
#include "forms/xfa/dom/kinds/signature_data.h"

#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/security/dsig/dom_signature.h"

namespace {

XFAScriptValue getSigned(XFADSigDataImpl& node)
{
    return node.isNull() ? XFAScriptValue(nullptr) : node.getContent();
}

xqString getAttribute(XFADSigDataImpl& node, const xqString& name)
{
    const XFAAttribute value = node.getAttributeValue(name);
    if (!value)
        ThrowXFAError(
            XFAError::propertyNotFound, {xqString(" attribute[").append(name).appendChar(')')});
    return value->toString();
}

}

XFADSigDataImpl::XFADSigDataImpl(const XFANodeInit& init)
    : XFANodeImpl({init.parent, init.model, init.xml, XFATag::dSigData})
{
}

XFAAttribute XFADSigDataImpl::getAttributeValue(const xqString& name)
{
    const xqAttrImpl* attribute = getXMLAttributeNode(FindAtom(name));
    return attribute ? XFAStringImpl::fromText(attribute->getNodeValue()) : nullptr;
}

xqString XFADSigDataImpl::getContent() const
{
    return CollectXMLValues(getXMLNode());
}

// A "name" attribute wins over the element's own name. Without XML the name is empty.
xqAtom XFADSigDataImpl::getName()
{
    if (const xqAttrImpl* name = getXMLAttributeNode("name"_xa))
        return name->getValueAtom();
    return getXMLNode() ? getXMLNode()->getLocalName() : ""_xa;
}

XFAPropertyType XFADSigDataImpl::getPropertyType(XFATag tag)
{
    // Signature nodes nest in nodes of the same tag.
    return tag == XFATag::dSigData ? XFAPropertyType::child : XFANodeImpl::getPropertyType(tag);
}

const XFAScriptClass& XFADSigDataImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince since{33, 9};
    static const XFAScriptClass signatureClass{"dSigData", &XFANodeImpl::scriptClass(),
        {property<getSigned>("value", since), property<getSigned>("", since)},
        {method<::getAttribute>("getAttribute", since)}};
    return signatureClass;
}

XFANodeImpl* CreateXFADSigData(const XFANodeInit& init)
{
    // Inside a signature the parent's tag is enough, so its inner elements pass; the same element
    // elsewhere gives null. Without XML there is nothing to judge and a node is made.
    if (init.xml && !IsDSigSignatureElement(init.xml)
        && !(init.parent && init.parent->getTag() == XFATag::dSigData))
        return nullptr;
    auto* node = new XFADSigDataImpl(init);
    // An element that was just made has nothing inside, and nobody holds its node yet.
    if (init.model && init.xml && init.xml->hasChildNodes())
        init.model->loadSignatureNodes(*node);
    return node;
}

bool IsXFADSigData(const XFANodeImpl* node)
{
    // Inner elements carry the same tag, so the XML element must be checked as well.
    return node && node->getTag() == XFATag::dSigData && IsDSigSignatureElement(node->getXMLNode());
}
