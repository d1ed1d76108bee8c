#pragma once

#include "forms/engine/xml/element.h"
#include "forms/xfa/security/base/byte_buffer.h"
#include "forms/xfa/security/base/certificate_filter.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/cryptography.h"
#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <string>

struct DSigOptions {
    xqString signatureId; // of the signature to make, or to make again; empty for a new one
    std::uint32_t flags = 1; // not 0: interactive
    ScriptObject handlerArgument = nullptr; // for the host alone
    ScriptObject signatureInfo = nullptr; // receives what is known of the signature
    const SignatureSeedValue* seedValue = nullptr; // who may sign
    xqString summary = xqString::getEmpty(); // what is signed, for the person who is asked to
    // Asked about the certificate of who signs before anything changes. May be empty.
    std::function<bool(std::string_view certificate)> acceptsSigner = {};
};

// All the cryptography that XML signatures and XML encryption need.
class PKI_Base {
public:
    enum class Mode { verifying, signing };
    using Context = std::size_t; // tells one signing from another

    virtual ~PKI_Base() = default;

    // Nothing when it declines, which is no error.
    virtual std::optional<Context> begin(Mode mode, const DSigOptions& options) = 0;
    virtual CanonicalMethod getCanonicalizationPreference() const = 0;
    // Both set the attribute "Algorithm".
    virtual void fillDigestMethod(xqElementImpl& digestMethod) = 0;
    virtual void fillSignatureMethod(xqElementImpl& signatureMethod, Context context) = 0;
    // True when it has appended a SignatureProperty.
    virtual bool fillSignatureProperties(xqElementImpl& properties, Context context) = 0;
    // Empty when it can't be computed; SecurityError::unknownDigestMethod for a method that isn't
    // known.
    virtual std::string digest(std::string_view data, const xqElementImpl& digestMethod) = 0;
    std::string digestWithAlgorithm(std::string_view data, xqAtom algorithm);
    // The signature's value, and its certificates in the KeyInfo. Empty when it declines.
    virtual std::string sign(
        std::string_view data, xqElementImpl& keyInfo, Context context, const DSigOptions& options)
        = 0;

    struct Signed {
        std::string_view data;
        std::string_view value;
        const xqElementImpl& signatureMethod;
        const xqElementImpl* keyInfo;
        const xqElementImpl* properties;
    };
    // Asked only once the value was found good; false makes the signature invalid. May be empty.
    using ReferenceCheck = std::function<bool()>;
    virtual SignatureStatus verify(
        const Signed& signature, const ReferenceCheck& check, const DSigOptions& options)
        = 0;

    // None of these comes back empty: failures to encrypt raise SecurityError::cannotEncrypt, and
    // to decrypt cannotDecrypt. Certificates are in DER.
    struct Encrypted {
        ByteBuffer cipher;
        ByteBuffer key; // a new one
    };
    virtual Encrypted encryptData(xqAtom algorithm, std::string_view plaintext) = 0;
    virtual ByteBuffer encryptKey(
        xqAtom algorithm, const ByteBuffer& key, const ByteBuffer& certificate)
        = 0;
    // SecurityError::noFittingKey when the person has no such key, or doesn't give it.
    virtual ByteBuffer decryptKey(xqAtom algorithm, const ByteBuffer& encryptedKey,
        const ByteBuffer& certificate, bool interactive)
        = 0;
    virtual ByteBuffer decryptData(
        xqAtom algorithm, const ByteBuffer& cipher, const ByteBuffer& key)
        = 0;
};
