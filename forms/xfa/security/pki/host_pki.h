#pragma once

#include "forms/host/values/cab.h"
#include "forms/host/values/host_memory.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/pki_base.h"

#include <map>

// The PKI that stands on the host's signature and cryptography services. What those say of a
// failure raises SecurityError::serviceFailed, and a failure without words
// FormCalcError::functionFailed.
class piXFAPellumoPKI : public PKI_Base {
public:
    // Whose permissions count for signing. Without one, nothing forbids it.
    void setDocument(PDDoc document) { document_ = document; }

    std::optional<Context> begin(Mode mode, const DSigOptions& options) override;
    CanonicalMethod getCanonicalizationPreference() const override
    {
        return CanonicalMethod::exclusiveWithComments;
    }
    void fillDigestMethod(xqElementImpl& digestMethod) override;
    void fillSignatureMethod(xqElementImpl& signatureMethod, Context context) override;
    bool fillSignatureProperties(xqElementImpl& properties, Context context) override;
    std::string digest(std::string_view data, const xqElementImpl& digestMethod) override;
    std::string sign(std::string_view data, xqElementImpl& keyInfo, Context context,
        const DSigOptions& options) override;
    // With a KeyValue it is valid at best: anybody may have put that key there.
    SignatureStatus verify(
        const Signed& signature, const ReferenceCheck& check, const DSigOptions& options) override;

    Encrypted encryptData(xqAtom algorithm, std::string_view plaintext) override;
    ByteBuffer encryptKey(
        xqAtom algorithm, const ByteBuffer& key, const ByteBuffer& certificate) override;
    ByteBuffer decryptKey(xqAtom algorithm, const ByteBuffer& encryptedKey,
        const ByteBuffer& certificate, bool interactive) override;
    ByteBuffer decryptData(
        xqAtom algorithm, const ByteBuffer& cipher, const ByteBuffer& key) override;

private:
    // What the host has prepared for one signature.
    struct HandlerRecord {
        CAS::Cab certificates = CAS::Cab::create();
        CAS::Cab signatureProperties = CAS::Cab::create();
        CAS::Cab buildProperties = CAS::Cab::create();
    };

    void reset();
    SignatureStatus verifyWithCertificates(const Signed& signature, SignatureAlgorithm algorithm,
        const ReferenceCheck& check, const DSigOptions& options) const;

    PDDoc document_ = nullptr;
    KeyKind signerKey_ = KeyKind::rsa;
    DigestCode digestCode_ = DigestCode::sha256; // unless the form wants another one
    std::map<Context, HandlerRecord> records_;
    Context nextContext_ = 0;
    HostMemory<char> handlerData_; // from the last begin until it signs
    std::size_t handlerLength_ = 0;
};
