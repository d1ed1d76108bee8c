#pragma once

#include "forms/xfa/security/base/byte_buffer.h"
#include "forms/xfa/security/dsig/dom_security.h"
#include "forms/xfa/security/dsig/elements_by_id.h"
#include "forms/xfa/security/xenc/dom_encryption.h"

// An element of XML Encryption, while it is written or read. Each object does one of the two, once.
// What fails raises SecurityError::cannotWriteEncryptedData in writing and cannotReadEncryptedData
// in reading.
class DomEncryption::EncryptedType : public DomSecurity {
protected:
    // The plain node for writing, the element for reading.
    EncryptedType(PKI_Base* pki, xqNode node, bool interactive, xqAtom algorithm = {});
    virtual ~EncryptedType() = default;

    xqElement buildElement(xqAtom name) const;
    virtual void buildKeyInfo(xqElementImpl& keyInfo) const = 0;

    void loadElement();
    virtual void loadEncryptionMethod(const xqElementImpl& method);
    virtual void loadKeyInfo(const xqElementImpl& keyInfo) = 0;
    std::string loadReference(const xqElementImpl& reference); // never empty

    xqNode node_;
    bool interactive_;
    xqAtom algorithm_;
    ByteBuffer cipher_;

private:
    void loadCipherData(const xqElementImpl& cipherData);

    ElementsById ids_;
};

// The key of the data, for one recipient.
class DomEncryption::EncryptedKey final : public EncryptedType {
public:
    EncryptedKey(PKI_Base* pki, xqNode element, bool interactive);
    EncryptedKey(PKI_Base* pki, xqNode plainNode, xqAtom algorithm, std::string_view certificate);

    xqElement encrypt(const ByteBuffer& key);
    ByteBuffer decrypt(); // SecurityError::noFittingKey when it isn't the person's

private:
    void buildKeyInfo(xqElementImpl& keyInfo) const override;
    void loadEncryptionMethod(const xqElementImpl& method) override;
    void loadKeyInfo(const xqElementImpl& keyInfo) override;

    std::string certificate_; // in Base64
    ByteBuffer oaepParams_; // checked, but the PKI takes none
};

class DomEncryption::EncryptedData final : public EncryptedType {
public:
    EncryptedData(PKI_Base* pki, xqNode node, const EncryptionParams& params);

    xqElement encrypt(std::string_view plaintext);
    ByteBuffer decrypt(); // SecurityError::noFittingKey when none of its keys is the person's

private:
    void buildKeyInfo(xqElementImpl& keyInfo) const override;
    void buildEncryptionProperties(xqElementImpl& element) const;
    void loadKeyInfo(const xqElementImpl& keyInfo) override;
    void loadRetrievalMethod(const xqElementImpl& method);
    void tryEncryptedKey(xqElementImpl& element);

    const EncryptionParams& params_;
    ByteBuffer key_;
};
