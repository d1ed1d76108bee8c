/*
 * Handles the children of an XFA root that have no model of their own. CreatePacketNode brings an
 * element into the model's document, makes its ids known and picks the class of node for it.
 * XFAPacketImpl then works directly on that XML, for C++ callers and for scripts, and keeps no
 * copy of the content. Beside it stand the test for root elements and the reading of packet lists.
 */
#include "forms/xfa/dom/storage/packet.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/xenc/dom_encryption.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

namespace {

// An attribute that is missing or has no node of its own can't deny access; then the permissions
// of the ancestors decide alone.
bool mayRemoveAttribute(XFAPacketImpl& packet, const xqString& name)
{
    const XFANodeImpl* attribute
        = XFANodeImpl::ofXMLNode(packet.getXMLAttributeNode(FindAtom(name)));
    return packet.checkAncestorPerms() && !(attribute && attribute->isAccessDenied());
}

// Takes the same arguments as setAttributeText, with the value first, so the name to check is the
// second one.
bool maySetAttribute(XFAPacketImpl& packet, const xqString&, const xqString& name)
{
    return mayRemoveAttribute(packet, name);
}

}

XFAPacketImpl::XFAPacketImpl(const XFANodeInit& init)
    : XFANodeImpl({init.parent, init.model, init.xml, XFATag::packet})
{
}

xqString XFAPacketImpl::getContent() const
{
    const xqNodeImpl* first = getXMLNode() ? getXMLNode()->getFirstChild() : nullptr;
    // Only the first child counts: if a comment or an element stands before the text, the content
    // is empty.
    return first && first->getNodeType() == XMLNodeType::text ? first->getNodeValue()
                                                              : xqString::getEmpty();
}

void XFAPacketImpl::setContent(const xqString& text)
{
    XFAModelImpl& model = requireModel();
    xqElementImpl* element = getXMLElement();
    // Model and element are both checked before the first child is removed, so a packet that lacks
    // either fails with its content intact.
    if (!element)
        ThrowEngineError(EngineError::internal);
    while (element->hasChildNodes())
        element->removeChild(element->getFirstChild());
    model.createTextXMLNode(text, element);
    makeNonDefault();
}

xqString XFAPacketImpl::getAttributeText(const xqString& name)
{
    const xqAttrImpl* attribute = getXMLAttributeNode(FindAtom(name));
    return attribute ? attribute->getNodeValue() : xqString::getEmpty();
}

void XFAPacketImpl::setAttributeText(const xqString& value, const xqString& name)
{
    setXMLAttribute(InternAtom(name), InternAtom(value));
    makeNonDefault();
}

void XFAPacketImpl::removeAttribute(const xqString& name)
{
    removeXMLAttribute(FindAtom(name));
}

xqAtom XFAPacketImpl::getName()
{
    return getXMLNode() ? getXMLNode()->getLocalName() : ""_xa;
}

bool XFAPacketImpl::compareWith(
    XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener, std::uint32_t flags)
{
    return CompareRawXMLContent(*this, other, container, listener, flags);
}

const XFAScriptClass& XFAPacketImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince since{21, 9};
    // Built once, on the first call. The guards get the arguments of the methods they protect;
    // reading an attribute has none here.
    static const XFAScriptClass packetClass{"packet", &XFANodeImpl::scriptClass(),
        {property<&XFAPacketImpl::getContent, &XFAPacketImpl::setContent>("content", since)},
        {
            method<&XFAPacketImpl::setAttributeText, maySetAttribute>("setAttribute", since),
            method<&XFAPacketImpl::getAttributeText>("getAttribute", since),
            method<&XFAPacketImpl::removeAttribute, mayRemoveAttribute>("removeAttribute", since),
        }};
    return packetClass;
}

bool IsXFARootElement(const xqNodeImpl& xml)
{
    const std::string_view space = xml.getNamespaceURI().view();
    // "xfa" may stand without a namespace, as in the root that NewXFARootElement makes, but "xdp"
    // needs its own. Only the beginning of the namespace is compared, so what follows it, such as
    // a version, doesn't matter.
    if (xml.getLocalName() == "xfa"_xa)
        return space.empty() || space.starts_with(XFANamespace::schemaBase);
    return xml.getLocalName() == "xdp"_xa && space.starts_with(XFANamespace::xdp);
}

xqElement NewXFARootElement(XFAModelImpl& model)
{
    const xqDocument document = xqDocumentImpl::create();
    model.setXMLDocument(document.get());
    const xqElement root = document->createElementNS(""_xa, "xfa"_xa);
    document->appendChild(root);
    return root;
}

XFANodeImpl& CreatePacketNode(XFAModelImpl& model, xqElementImpl& given)
{
    xqDocumentImpl& document = model.documentFor(model.getXMLNode());
    xqNode xml(&given);
    // An element of another document is copied with all below it, and the copy goes under the
    // model's root if there is one. From here on `xml` may differ from `given`, which stays where
    // it was. An element of the same document is not moved.
    if (given.getOwnerDocument() != &document) {
        xml = document.importNode(given, true);
        if (xqElementImpl* root = model.getXMLElement())
            root->appendChild(xml);
    }
    // The id attributes are declared before registerIds goes through the element, which has to
    // know them to make getElementById find a signature by its Id.
    DeclareDSigIdAttributes(document);
    DomEncryption::registerIdAttributes(document);
    document.registerIds(*asElement(xml.get()));

    const XFANodeInit init{&model, &model, xml.get()};
    if (IsDSigSignatureElement(xml.get()))
        return *CreateXFADSigData(init);
    if (DomEncryption::isEncryptedData(xml.get()))
        return *XFAEncryptedDataImpl::create(init);
    return *new XFAPacketImpl(init);
}

bool IsPacketSelected(xqAtom name, const xqString& list, bool isStrict)
{
    const bool excludes = list.view().starts_with('-');
    // A list behind "-" names no packet to include, so strictly it selects nothing.
    if (list.isEmpty() || (excludes && isStrict))
        return false;
    // Strictly, "*" gets no special treatment and is compared as a word below, where it equals no
    // packet's name.
    if (!isStrict && list.containsChar('*'))
        return !excludes;
    for (const xqString& word : SplitIntoWords(list.substring(excludes)))
        if (word.view() == name.view())
            return !excludes;
    // No word matched: "-config" therefore selects "pdf", while "config" doesn't.
    return excludes;
}
