/*
 * Writes and reads the two structures of XML Encryption, EncryptedData and EncryptedKey. Their
 * base class handles what they share, the method, the KeyInfo and the cipher, and calls virtual
 * functions for the parts that differ. Data is encrypted with a fresh key from the PKI, and that
 * key is then wrapped in an EncryptedKey per recipient. Reading goes the other way: loading the
 * element unwraps the key on the way, and the data is decrypted last.
 */
#include "forms/xfa/security/xenc/encrypted_type.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/pki_base.h"
#include "forms/xfa/security/base/security_error_ids.h"

namespace {

// Writing and reading have helpers of their own because callers are promised a different error for
// each.
void requireToWrite(bool holds)
{
    if (!holds)
        ThrowEngineError(SecurityError::cannotWriteEncryptedData);
}

void requireToRead(bool holds)
{
    if (!holds)
        ThrowEngineError(SecurityError::cannotReadEncryptedData);
}

xqElementImpl& append(xqNodeImpl& parent, xqAtom name)
{
    return AppendElement(parent, GetXEncNamespace(), name);
}

bool is(const xqNodeImpl* node, xqAtom name)
{
    return IsElementNamed(node, GetXEncNamespace(), name);
}

xqAtom dataNamespace()
{
    return InternAtom(XFANamespace::data);
}

}

// The node must not be null, as ids_ is made from what it points to. When writing it is the plain
// node, which supplies the document; when reading it is the encrypted element.
DomEncryption::EncryptedType::EncryptedType(
    PKI_Base* pki, xqNode node, bool interactive, xqAtom algorithm)
    : DomSecurity(pki)
    , node_(std::move(node))
    , interactive_(interactive)
    , algorithm_(algorithm)
    , ids_(*node_)
{
}

xqElement DomEncryption::EncryptedType::buildElement(xqAtom name) const
{
    // The cipher must be set before this is called.
    requireToWrite(node_->getOwnerDocument() && !cipher_.isEmpty());
    const xqElement element = node_->getOwnerDocument()->createElementNS(GetXEncNamespace(), name);
    DeclareOwnNamespace(*element);
    // The order of the children, method, KeyInfo, CipherData, is the one that the schema of XML
    // Encryption prescribes.
    AppendMethod(*element, GetXEncNamespace(), "EncryptionMethod"_xa, algorithm_);
    buildKeyInfo(DeclareOwnNamespace(AppendElement(*element, GetDSigNamespace(), "KeyInfo"_xa)));
    AppendText(append(append(*element, "CipherData"_xa), "CipherValue"_xa),
        EncodeBase64(cipher_.view(), true));
    return element;
}

// Loads what is there and passes over other children, such as EncryptionProperties. Missing parts
// aren't noticed here; the decrypt methods check for them afterwards.
void DomEncryption::EncryptedType::loadElement()
{
    for (const xqElement& child : GetChildElements(node_.get())) {
        if (is(child.get(), "EncryptionMethod"_xa))
            loadEncryptionMethod(*child);
        else if (IsElementNamed(child.get(), GetDSigNamespace(), "KeyInfo"_xa))
            loadKeyInfo(*child);
        else if (is(child.get(), "CipherData"_xa))
            loadCipherData(*child);
    }
}

void DomEncryption::EncryptedType::loadEncryptionMethod(const xqElementImpl& method)
{
    algorithm_ = method.getAttribute("Algorithm"_xa);
}

void DomEncryption::EncryptedType::loadCipherData(const xqElementImpl& cipherData)
{
    for (const xqElement& child : GetChildElements(&cipherData)) {
        if (is(child.get(), "CipherValue"_xa)) {
            requireToRead(DecodeBase64ToBuffer(GetChildText(child.get()), cipher_));
        } else if (is(child.get(), "CipherReference"_xa)) {
            // The cipher is either given in place or referred to, so a reference after a value is
            // refused.
            requireToRead(cipher_.isEmpty());
            cipher_ = ByteBuffer(loadReference(*child));
        }
    }
}

std::string DomEncryption::EncryptedType::loadReference(const xqElementImpl& reference)
{
    // A reference that can't be resolved and one that leads to nothing are treated alike, as
    // neither gives a cipher.
    std::string octets = dereference(reference, ids_).value_or("");
    requireToRead(!octets.empty());
    return octets;
}

DomEncryption::EncryptedKey::EncryptedKey(PKI_Base* pki, xqNode element, bool interactive)
    : EncryptedType(pki, std::move(element), interactive)
{
}

// For writing. The plain node serves for its document, and the certificate is the recipient's in
// Base64.
DomEncryption::EncryptedKey::EncryptedKey(
    PKI_Base* pki, xqNode plainNode, xqAtom algorithm, std::string_view certificate)
    : EncryptedType(pki, std::move(plainNode), false, algorithm)
    , certificate_(certificate)
{
}

xqElement DomEncryption::EncryptedKey::encrypt(const ByteBuffer& key)
{
    ByteBuffer certificate;
    requireToWrite(DecodeBase64ToBuffer(certificate_, certificate));
    // pki_ isn't checked here, since EncryptedData::encrypt has done so before it builds the
    // KeyInfo that leads here.
    cipher_ = pki_->encryptKey(algorithm_, key, certificate);
    return buildElement("EncryptedKey"_xa);
}

// Names the recipient by his certificate, from which decrypt later lets the PKI look for the
// private key.
void DomEncryption::EncryptedKey::buildKeyInfo(xqElementImpl& keyInfo) const
{
    xqElementImpl& data = AppendElement(keyInfo, GetDSigNamespace(), "X509Data"_xa);
    AppendText(
        AppendElement(data, GetDSigNamespace(), "X509Certificate"_xa), xqString(certificate_));
}

ByteBuffer DomEncryption::EncryptedKey::decrypt()
{
    loadElement();
    ByteBuffer certificate;
    // Everything is checked before the PKI is asked. Its noFittingKey error passes through to
    // tryEncryptedKey, which tells it from damage.
    requireToRead(DecodeBase64ToBuffer(certificate_, certificate) && algorithm_
        && !cipher_.isEmpty() && pki_);
    return pki_->decryptKey(algorithm_, cipher_, certificate, interactive_);
}

void DomEncryption::EncryptedKey::loadEncryptionMethod(const xqElementImpl& method)
{
    EncryptedType::loadEncryptionMethod(method);
    for (const xqElement& parameters :
        GetChildElements(&method, "OAEPparams"_xa, GetXEncNamespace()))
        requireToRead(DecodeBase64ToBuffer(GetChildText(parameters.get()), oaepParams_));
}

void DomEncryption::EncryptedKey::loadKeyInfo(const xqElementImpl& keyInfo)
{
    for (const xqElement& data : GetChildElements(&keyInfo, "X509Data"_xa, GetDSigNamespace())) {
        for (const xqElement& certificate :
            GetChildElements(data.get(), "X509Certificate"_xa, GetDSigNamespace()))
            certificate_ += GetChildText(certificate.get());
    }
}

DomEncryption::EncryptedData::EncryptedData(
    PKI_Base* pki, xqNode node, const EncryptionParams& params)
    : EncryptedType(pki, std::move(node), params.interactive)
    , params_(params)
{
}

xqElement DomEncryption::EncryptedData::encrypt(std::string_view plaintext)
{
    algorithm_ = params_.algorithm;
    requireToWrite(algorithm_ && !plaintext.empty() && pki_);
    // Both results must be in place before buildElement: it writes cipher_ itself, and through
    // buildKeyInfo wraps key_ for the recipients.
    PKI_Base::Encrypted encrypted = pki_->encryptData(algorithm_, plaintext);
    cipher_ = std::move(encrypted.cipher);
    key_ = std::move(encrypted.key);

    const xqElement element = buildElement("EncryptedData"_xa);
    if (const xqAtom id = InternAtom(params_.id); !id.isEmpty()) {
        // The document would rename it without a word.
        if (node_->getOwnerDocument()->isIdRegistered(id))
            ThrowEngineError(XMLError::idInUse);
        element->setAttribute("Id"_xa, id);
    }
    requireToWrite(node_->isElement() || node_->isText());
    // The type tells a reader whether the plaintext is a whole element or just content, which is
    // what a text node is.
    element->setAttribute("Type"_xa,
        node_->isElement() ? "http://www.w3.org/2001/04/xmlenc#Element"_xa
                           : "http://www.w3.org/2001/04/xmlenc#Content"_xa);
    buildEncryptionProperties(*element);
    return element;
}

// Every recipient gets the same key, wrapped for his certificate. With three recipients there are
// three EncryptedKey elements and one cipher, and any of them can open it alone. Without
// recipients nobody could, so that is refused.
void DomEncryption::EncryptedData::buildKeyInfo(xqElementImpl& keyInfo) const
{
    requireToWrite(!params_.recipients.empty());
    // RSA 1.5 is what those who open these forms read.
    for (const xqString& certificate : params_.recipients) {
        keyInfo.appendChild(
            EncryptedKey(pki_, node_, GetKeyTransportURI(KeyTransportIndex::rsa15), certificate)
                .encrypt(key_));
    }
}

// An empty namesake of the plain element, so that the form still finds the data by its name.
void DomEncryption::EncryptedData::buildEncryptionProperties(xqElementImpl& element) const
{
    xqElementImpl& property
        = append(append(element, "EncryptionProperties"_xa), "EncryptionProperty"_xa);
    property.setAttributeNS(dataNamespace(), "xfa:processingRule"_xa, "replacementContent"_xa);
    const xqElementImpl* plain = asElement(node_.get());
    // A text has no name to keep. Its property stays without a child, and getReplacementName then
    // returns no atom.
    if (!plain)
        return;
    // When something already encrypted is encrypted again, the name is passed on: a hidden
    // <salary> is still "salary" and not "EncryptedData".
    const xqAtom name = isEncryptedData(plain) ? getReplacementName(plain) : plain->getLocalName();
    requireToWrite(!name.isEmpty());
    xqElementImpl& replacement = AppendElement(property, plain->getNamespaceURI(), name);
    if (!plain->getNamespaceURI().isEmpty())
        DeclareOwnNamespace(replacement);
    // The kind of data node is copied too, since the original attribute is now inside the cipher.
    if (const xqAtom kind = plain->getAttributeValueNS(dataNamespace(), "dataNode"_xa);
        !kind.isEmpty())
        replacement.setAttributeNS(dataNamespace(), "xfa:dataNode"_xa, kind);
}

// Takes the first property marked as replacement content whose very first child is an element.
// White space before that element is a text node, and such a property is passed over.
xqAtom DomEncryption::getReplacementName(const xqNodeImpl* encryptedData)
{
    for (const xqElement& properties : GetChildElements(encryptedData, "EncryptionProperties"_xa)) {
        for (const xqElement& property :
            GetChildElements(properties.get(), "EncryptionProperty"_xa)) {
            if (property->getAttributeValueNS(dataNamespace(), "processingRule"_xa)
                    == "replacementContent"_xa
                && asElement(property->getFirstChild()))
                return property->getFirstChild()->getLocalName();
        }
    }
    return {};
}

ByteBuffer DomEncryption::EncryptedData::decrypt()
{
    loadElement();
    // Checked first, so that a person without a key is told so whatever else the element lacks. A
    // key that is there also proves that there is a PKI, as EncryptedKey::decrypt requires one.
    if (key_.isEmpty())
        ThrowEngineError(SecurityError::noFittingKey);
    requireToRead(algorithm_ && !cipher_.isEmpty());
    return pki_->decryptData(algorithm_, cipher_, key_);
}

// The key may stand in the KeyInfo or be referred to from it; both ways end in tryEncryptedKey, in
// document order.
void DomEncryption::EncryptedData::loadKeyInfo(const xqElementImpl& keyInfo)
{
    for (const xqElement& child : GetChildElements(&keyInfo)) {
        if (is(child.get(), "EncryptedKey"_xa))
            tryEncryptedKey(*child);
        else if (IsElementNamed(child.get(), GetDSigNamespace(), "RetrievalMethod"_xa))
            loadRetrievalMethod(*child);
    }
}

void DomEncryption::EncryptedData::loadRetrievalMethod(const xqElementImpl& method)
{
    requireToRead(
        method.getAttribute("Type"_xa) == "http://www.w3.org/2001/04/xmlenc#EncryptedKey"_xa);
    // The octets are parsed into a document of their own, which stays alive here until the key has
    // been read. Another root element gives no key and no error.
    const xqDocument retrieved = parseOctets(loadReference(method));
    if (is(retrieved->getDocumentElement(), "EncryptedKey"_xa))
        tryEncryptedKey(*retrieved->getDocumentElement());
}

// Keeps the first key that can be unwrapped; later ones aren't tried. If the element is for Ann
// and Bob and Bob opens it, Ann's entry fails with noFittingKey and is ignored, and his own then
// fills key_.
void DomEncryption::EncryptedData::tryEncryptedKey(xqElementImpl& element)
{
    if (!key_.isEmpty())
        return;
    try {
        key_ = EncryptedKey(pki_, &element, interactive_).decrypt();
    } catch (const xqExFull& error) {
        // Any other failure means a damaged entry and ends the whole reading, even if a later one
        // would fit.
        requireToRead(error.getFirstMessageId() == SecurityError::noFittingKey);
    }
}
