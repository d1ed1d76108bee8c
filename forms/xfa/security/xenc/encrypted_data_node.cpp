/*
 * Makes form nodes for EncryptedData elements and for the elements inside them, all with the same
 * tag. Creation decides what may become such a node and loads its contents; afterwards the node
 * answers by the name of what it hides, and scripts can read its XML attributes.
 */
#include "forms/xfa/security/xenc/encrypted_data_node.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/security/xenc/dom_encryption.h"

namespace {

xqString getAttribute(XFAEncryptedDataImpl& node, const xqString& name)
{
    // The member returns null for a missing attribute, whereas a script gets an error.
    const XFAAttribute value = node.getAttributeString(name);
    if (!value)
        ThrowXFAError(
            XFAError::propertyNotFound, {xqString(" attribute[").append(name).appendChar(')')});
    return value->toString();
}

}

XFAEncryptedDataImpl::XFAEncryptedDataImpl(const XFANodeInit& init)
    : XFANodeImpl({init.parent, init.model, init.xml, XFATag::EncryptedData})
{
}

XFANodeImpl* XFAEncryptedDataImpl::create(const XFANodeInit& init)
{
    // Under an EncryptedData node any element is accepted, such as CipherData; elsewhere it must
    // be an EncryptedData by name and namespace. Without XML there is nothing to check, and a bare
    // node is made.
    if (init.xml && !DomEncryption::isEncryptedData(init.xml)
        && !(init.parent && init.parent->getTag() == XFATag::EncryptedData))
        return nullptr;
    auto* node = new XFAEncryptedDataImpl(init);
    if (init.model && init.xml && init.xml->hasChildNodes())
        init.model->loadEncryptedNodes(*node);
    return node;
}

// The tag alone doesn't tell, since the elements inside carry it too; the XML does.
bool XFAEncryptedDataImpl::isEncryptedDataNode(const XFANodeImpl* node)
{
    return node && node->getTag() == XFATag::EncryptedData
        && DomEncryption::isEncryptedData(node->getXMLNode());
}

XFAAttribute XFAEncryptedDataImpl::getAttributeString(const xqString& name)
{
    const xqAttrImpl* attribute = getXMLAttributeNode(InternAtom(name));
    return attribute ? XFAStringImpl::fromText(attribute->getNodeValue()) : nullptr;
}

xqAtom XFAEncryptedDataImpl::getName()
{
    if (!getXMLNode())
        return ""_xa;
    // An element that replaced <salary> is called "salary". One that names no replacement goes by
    // its "name" attribute, and failing that by its local name, as a CipherData inside does.
    if (const xqAtom replaced = DomEncryption::getReplacementName(getXMLNode()))
        return replaced;
    const xqAttrImpl* name = getXMLAttributeNode("name"_xa);
    return name ? name->getValueAtom() : getXMLNode()->getLocalName();
}

XFAPropertyType XFAEncryptedDataImpl::getPropertyType(XFATag tag)
{
    // Allows these nodes to nest, as the elements within an encrypted one need.
    return tag == XFATag::EncryptedData ? XFAPropertyType::child
                                        : XFANodeImpl::getPropertyType(tag);
}

const XFAScriptClass& XFAEncryptedDataImpl::scriptClass()
{
    static const XFAScriptClass encryptedClass{"EncryptedData", &XFANodeImpl::scriptClass(), {},
        {XFAScript::method<::getAttribute>("getAttribute", {33, 9})}};
    return encryptedClass;
}
