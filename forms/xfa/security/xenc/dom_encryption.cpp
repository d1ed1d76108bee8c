/*
 * Encrypts a node into an EncryptedData element and turns such an element back into nodes.
 * Encrypting serializes the node and leaves keys and structure to EncryptedData; decrypting gets
 * the text from there and parses it as if it stood in the element's place. Neither puts its result
 * into the tree, which is left to the caller.
 */
#include "forms/xfa/security/xenc/dom_encryption.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/xenc/encrypted_type.h"

#include <unordered_set>

namespace {

// As attributes of a tag. Names count too: in a tree that was built, they may be all there is.
std::string declarationsInScope(const xqNodeImpl* node)
{
    std::string text;
    // The prefix xml is bound by definition and needs no declaration.
    std::unordered_set<xqAtom> declared{"xml"_xa};
    const auto declare = [&](xqAtom prefix, xqAtom uri) {
        // The walk goes outwards, so the first declaration of a prefix is the innermost and hides
        // those further out.
        if (!declared.insert(prefix).second)
            return;
        text.append(prefix.isEmpty() ? " xmlns" : " xmlns:").append(prefix.view()).append("=\"");
        text.append(EscapeXMLText(uri, XMLTextContext::quotedAttribute).view()).append("\"");
    };
    for (; asElement(node); node = node->getParentNode()) {
        for (const xqAttr& attribute : asElement(node)->getAttributes()) {
            if (attribute->isNamespaceDeclaration())
                declare(attribute->getName()->isPrefixed() ? attribute->getLocalName() : ""_xa,
                    attribute->getValueAtom());
        }
        // Comes after the element's attributes, so that an explicit declaration has precedence. An
        // element without prefix and namespace yields xmlns="", which keeps an outer default from
        // applying.
        declare(node->getPrefix(), node->getNamespaceURI());
    }
    return text;
}

// The plaintext may use prefixes declared further out, so it is wrapped: "<a:b/>" below an element
// with xmlns:a="u" is parsed as <dummy xmlns:a="u"><a:b/></dummy>. The scope starts at the parent,
// as the element itself is to be replaced.
std::vector<xqNode> parseInPlaceOf(const xqNodeImpl& element, std::string_view plaintext)
{
    std::string text = "<dummy" + declarationsInScope(element.getParentNode()) + ">";
    text.append(plaintext).append("</dummy>");
    xqFixedMemoryStreamFile stream(text);
    const xqElement fragment = ParseXMLFragment(*element.getOwnerDocument(), stream);
    xqNodeImpl& wrapper = *fragment->getFirstChild();
    std::vector<xqNode> nodes;
    // Each node is taken out of the wrapper, so the caller gets nodes without a parent, ready to
    // be inserted.
    while (wrapper.hasChildNodes())
        nodes.push_back(wrapper.removeChild(wrapper.getFirstChild()));
    return nodes;
}

}

xqElement DomEncryption::encrypt(const xqNode& node, const EncryptionParams& params) const
{
    if (!node)
        ThrowEngineError(SecurityError::cannotWriteEncryptedData);
    XMLSerializer serializer(node);
    serializer.setKeepsMeaning(true);
    return EncryptedData(pki_, node, params)
        .encrypt(serializer.serializeToBuffer(CanonicalMethod::exclusiveWithComments));
}

std::vector<xqNode> DomEncryption::decrypt(
    const xqNode& element, const EncryptionParams& params) const
{
    if (!isEncryptedData(element.get()) || !element->getOwnerDocument())
        ThrowEngineError(SecurityError::cannotReadEncryptedData);
    ByteBuffer plaintext;
    try {
        plaintext = EncryptedData(pki_, element, params).decrypt();
    } catch (const xqExFull& error) {
        // A missing key is no error but an empty result; other failures of decryption all become
        // one error. Parsing stands after the try, so that its errors reach the caller as they
        // are.
        if (error.getFirstMessageId() == SecurityError::noFittingKey)
            return {};
        ThrowEngineError(SecurityError::cannotReadEncryptedData);
    }
    std::vector<xqNode> nodes = parseInPlaceOf(*element, plaintext.view());
    // No nodes here would look to the caller like a missing key.
    if (nodes.empty())
        ThrowEngineError(SecurityError::cannotReadEncryptedData);
    return nodes;
}

bool DomEncryption::isEncryptedData(const xqNodeImpl* node)
{
    return IsElementNamed(node, GetXEncNamespace(), "EncryptedData"_xa);
}

void DomEncryption::collectEncryptedData(std::vector<xqNode>& found, const xqNodeImpl& root)
{
    FindElementsNamed(found, root, GetXEncNamespace(), "EncryptedData"_xa);
}

void DomEncryption::registerIdAttributes(xqDocumentImpl& document)
{
    // Without a DTD an attribute named Id is not an ID; registering it lets references such as
    // "#key" find these elements.
    for (const char* name : {"EncryptedData", "EncryptedKey", "CipherValue", "EncryptionProperties",
             "EncryptionProperty"})
        document.setIdAttributeForElement(GetXEncNamespace(), InternAtom(name), "Id"_xa);
}
