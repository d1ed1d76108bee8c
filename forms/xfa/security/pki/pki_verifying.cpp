/*
 * Decides whether an XML signature holds. The signature algorithm is looked up first and a DSA
 * value is turned into the host's form. A KeyValue then settles the matter directly, by a MAC or a
 * public key, while X509Data is gathered into cabinets and handed to the host's signature handler.
 * The references are checked by the caller's function, after the signature on the first path and
 * from inside the host's call on the second. On that second path an exception has to be carried
 * across the host and thrown again afterwards.
 */
#include "forms/xfa/security/pki/host_pki.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/pki/host_answers.h"
#include "forms/xfa/security/pki/property_xml.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/doravizur_urovar.h"

#include <exception>

namespace {

// Empty for an element that is missing or holds no Base64.
ByteBuffer decode(const xqElementImpl* element)
{
    ByteBuffer bytes;
    DecodeBase64ToBuffer(GetChildText(element), bytes);
    return bytes;
}

// Numbers lose the zeros in front; a key identifier is no number.
enum class Zeros { stripped, kept };
void putDecoded(CAS::Cab& cabinet, const CAS::CabKey& key, const xqElementImpl* element,
    Zeros zeros = Zeros::stripped)
{
    const ByteBuffer buffer = decode(element);
    std::string_view bytes = buffer.view();
    // The bytes 00 01 00 01 become 01 00 01. The view moves forward while the buffer keeps the
    // bytes alive until they are put.
    while (zeros == Zeros::stripped && bytes.starts_with('\0'))
        bytes.remove_prefix(1);
    // The buffer is tested, not the shortened view: a number made of zeros alone is still put, as
    // an empty value, while a missing element puts nothing.
    if (!buffer.isEmpty())
        cabinet.putBinary(key, bytes.data(), static_cast<std::int32_t>(bytes.size()));
}

CAS::Text textOf(const xqElementImpl* element)
{
    return NewASTextFromXQString(xqString(GetChildText(element)));
}

std::int64_t numberOf(const xqElementImpl* element)
{
    std::int64_t number = 0;
    xqString(GetChildText(element)).toLong(number);
    return number;
}

bool matchesHMAC(
    const PKI_Base::Signed& signature, const xqElementImpl& keyValue, DigestCode digest)
{
    const ByteBuffer key = decode(&keyValue);
    HostBytes mac;
    // An empty key is refused before the host is asked, since a MAC made with no secret proves
    // nothing.
    if (key.isEmpty()
        || !DoravizurUrovar.hmac(digestName(digest), key.data(), key.length(),
            signature.data.data(), signature.data.size(), &mac.data, &mac.length))
        return false;

    const xqElementImpl* length
        = FirstChildElementNamed(&signature.signatureMethod, "HMACOutputLength"_xa);
    // A negative length turns into a huge unsigned number here and so fails the test against the
    // size of the MAC.
    const auto wanted = static_cast<std::uint64_t>(numberOf(length));
    const std::size_t allBits = 8 * mac.length;
    // Zero, from which numberOf starts, stands for no given length and asks for the whole MAC.
    const std::size_t bits = wanted ? wanted : allBits;
    if (bits == 0 || bits > allBits)
        return false;
    // A few bits can be guessed.
    if (bits < 128 || bits < allBits / 2) {
        // The least that is accepted is 128 bits or half the MAC, whichever is more: 128 for a MAC
        // of 160 or 256 bits, 256 for one of 512. Shorter lengths are reported as an unknown
        // method with the length in its name.
        const std::string algorithm(signature.signatureMethod.getAttribute("Algorithm"_xa).view());
        ThrowEngineMessage(xqMessage(SecurityError::unknownSignatureMethod,
            xqString(algorithm + ":HMACOutputLength=" + GetChildText(length))));
    }
    // Finds the last byte that counts and the bits that count in it. For 130 bits, last is 129 / 8
    // = 16 and the mask is 0xFF00 shifted right by 2, cut to 0xC0, which keeps the top two bits.
    // For 256 bits they are 31 and 0xFF.
    const std::size_t last = (bits - 1) / 8;
    const int lastMask = 0xFF00 >> ((bits - 1) % 8 + 1) & 0xFF;
    // The size has to fit exactly, and it is tested first so that reading the last byte stays
    // within the value. Whole bytes are compared next, then the leading bits of the last one.
    return signature.value.size() == last + 1
        && signature.value.starts_with(mac.view().substr(0, last))
        && ((signature.value[last] ^ mac.data[last]) & lastMask) == 0;
}

CAS::Cab readPublicKey(const xqElementImpl& keyValue, KeyKind kind)
{
    const bool isRSA = kind == KeyKind::rsa;
    const xqElementImpl* value
        = FirstChildElementNamed(&keyValue, isRSA ? "RSAKeyValue"_xa : "DSAKeyValue"_xa);
    CAS::Cab parts = CAS::Cab::create();
    const auto read = [&](std::initializer_list<const char*> names) {
        // Each name serves twice, as the XML element to look for and as the key in the host's
        // cabinet. Parts that are missing are left out.
        for (const char* name : names)
            putDecoded(parts, name, FirstChildElementNamed(value, InternAtom(name)));
    };
    if (isRSA) {
        read({"Modulus", "Exponent"});
    } else {
        read({"P", "Q", "G", "Y", "Seed"});
        const ByteBuffer digits = decode(FirstChildElementNamed(value, "PgenCounter"_xa));
        std::uint32_t counter = 0;
        // The counter's bytes come with the highest first, so 01 02 gives 258. The cast keeps
        // bytes from 80 upwards from being extended as negative numbers; of more than four bytes
        // the last four remain.
        for (const char digit : digits.view())
            counter = counter << 8 | static_cast<unsigned char>(digit);
        parts.putUnsigned("GenCounter", counter);
    }
    CAS::Cab key = CAS::Cab::create();
    key.putCab(isRSA ? "RSA_PubKey" : "DSA_PubKey", std::move(parts));
    return key;
}

bool matchesKeyValue(
    const PKI_Base::Signed& signature, const xqElementImpl& keyValue, SignatureAlgorithm algorithm)
{
    // An HMAC is computed and compared here because its key is a shared secret; the other kinds
    // are left to the host together with the public key.
    if (algorithm.key == KeyKind::hmac)
        return matchesHMAC(signature, keyValue, algorithm.digest);
    return DoravizurUrovar.verifyWithPublicKey(signature.value.data(), signature.value.size(),
        signature.data.data(), signature.data.size(), digestName(algorithm.digest),
        readPublicKey(keyValue, algorithm.key).handle());
}

// What a child of X509Data tells that isn't a certificate; no cabinet for one that isn't known.
CAS::Cab readCertificateHint(const xqElementImpl& element)
{
    const xqAtom name = element.getLocalName();
    CAS::Cab hint = CAS::Cab::create();
    if (name == "X509SKI"_xa) {
        putDecoded(hint, "SKI", &element, Zeros::kept);
    } else if (name == "X509CRL"_xa) {
        putDecoded(hint, "CRL", &element);
    } else if (name == "X509SubjectName"_xa) {
        hint.putTextAdopt("SubjectName", textOf(&element));
    } else if (name == "X509IssuerSerial"_xa) {
        hint.putTextAdopt(
            "IssuerName", textOf(FirstChildElementNamed(&element, "X509IssuerName"_xa)));
        ASExtra.putCabInt64(hint.handle(), "SerialNumber",
            numberOf(FirstChildElementNamed(&element, "X509SerialNumber"_xa)));
    } else {
        return {};
    }
    return hint;
}

const xqElementImpl* findTimeStamp(const xqElementImpl* object)
{
    const xqElementImpl* element = object;
    // Goes down one level for each name, always within what the last step found. A level that is
    // missing leaves null to the end, which the caller takes as no time stamp.
    for (const char* name : {"QualifyingProperties", "UnsignedProperties",
             "UnsignedSignatureProperties", "SignatureTimeStamp", "EncapsulatedTimeStamp"})
        element = FirstChildElementNamed(
            element, InternAtom(name), "http://uri.etsi.org/01903/v1.1.1#"_xa);
    return element;
}

CAS::Cab readCertificates(const xqElementImpl& keyInfo, const xqElementImpl& data)
{
    CAS::Cab certificates = CAS::Cab::create();
    std::int32_t next = 0;
    // Certificates and hints share one numbering in the order of the document. Children of an
    // unknown kind take no number: a certificate, an unknown element and an X509SKI are given 0,
    // none and 1.
    for (const xqElement& child : GetChildElements(&data, {}, GetDSigNamespace())) {
        if (child->getLocalName() == "X509Certificate"_xa)
            putDecoded(certificates, next++, child.get());
        else if (CAS::Cab hint = readCertificateHint(*child); hint.handle())
            certificates.putCab(next++, std::move(hint));
    }
    // The search begins at KeyInfo and moves along its later siblings, so it sees each Object that
    // follows it. Time stamp tokens continue the numbering of the certificates.
    for (const xqElementImpl* object = &keyInfo;
         (object = NextSiblingElementNamed(*object, "Object"_xa, GetDSigNamespace()));) {
        if (const xqElementImpl* timeStamp = findTimeStamp(object)) {
            CAS::Cab token = CAS::Cab::create();
            putDecoded(token, "TimeStampToken", timeStamp);
            certificates.putCab(next++, std::move(token));
        }
    }
    return certificates;
}

// What travels through the host's untyped pointer. It refers to the caller's check without owning
// it, so it must not outlive the call to verifyWithCertificates.
struct PendingCheck {
    const PKI_Base::ReferenceCheck& check;
    std::exception_ptr error; // waits until the host has returned
};

std::uint32_t InvokeReferenceCheck(void* data)
{
    auto& pending = *static_cast<PendingCheck*>(data);
    try {
        // A check that wasn't given counts as passed.
        return !pending.check || pending.check();
    } catch (...) {
        // An exception may not cross the host's code, so it is stored and the host is told that
        // the check failed.
        pending.error = std::current_exception();
        return 0;
    }
}

}

SignatureStatus piXFAPellumoPKI::verify(
    const Signed& given, const ReferenceCheck& check, const DSigOptions& options)
{
    // A signature field without a value is blank, not broken. This is asked before the data, so
    // that an unsigned field isn't reported as invalid.
    if (given.value.empty())
        return SignatureStatus::blank;
    if (given.data.empty())
        return SignatureStatus::invalid;
    const xqAtom uri = given.signatureMethod.getAttribute("Algorithm"_xa);
    const auto algorithm = FindSignatureAlgorithm(uri);
    if (!algorithm)
        ThrowEngineMessage(xqMessage(SecurityError::unknownSignatureMethod, uri));

    // Works on a copy because a DSA value is replaced by its converted form, the reverse of what
    // signing does. A value that can't be converted makes the signature invalid.
    Signed signature = given;
    HostBytes converted;
    if (algorithm->key == KeyKind::dsa) {
        if (!DoravizurUrovar.dsaSignatureFromXML(
                given.value.data(), given.value.size(), &converted.data, &converted.length))
            return SignatureStatus::invalid;
        signature.value = converted.view();
    }
    const xqElementImpl* keyValue = FirstChildElementNamed(signature.keyInfo, "KeyValue"_xa);
    // A KeyValue takes precedence: certificates are consulted only where there is none.
    if (!keyValue)
        return verifyWithCertificates(signature, *algorithm, check, options);
    // The references are checked only once the signature itself matches, so the caller's function
    // isn't run for a signature that has already failed.
    return matchesKeyValue(signature, *keyValue, *algorithm) && (!check || check())
        ? SignatureStatus::valid
        : SignatureStatus::invalid;
}

SignatureStatus piXFAPellumoPKI::verifyWithCertificates(const Signed& signature,
    SignatureAlgorithm algorithm, const ReferenceCheck& check, const DSigOptions& options) const
{
    const xqElementImpl* data = FirstChildElementNamed(signature.keyInfo, "X509Data"_xa);
    if (!data)
        return SignatureStatus::invalid;
    // A certificate holds a public key and can't supply the secret that an HMAC needs.
    if (algorithm.key == KeyKind::hmac)
        ThrowEngineError(SecurityError::sharedSecretNotSupported);

    const CAS::Cab certificates = readCertificates(*signature.keyInfo, *data);
    const CAS::Cab properties = ReadSignatureProperties(signature.properties);
    const CAS::Text message;
    PendingCheck pending{check};
    VerifyRequest request{
        .document = document_,
        .handlerArgument = options.handlerArgument,
        .signatureInfo = options.signatureInfo,
        .digestCode = algorithm.digest,
        .flags = options.flags,
        .certificates = certificates.handle(),
        .data = signature.data.data(),
        .length = static_cast<std::uint32_t>(signature.data.size()),
        .signature = signature.value.data(),
        .signatureLength = static_cast<std::uint32_t>(signature.value.size()),
        .errorMessage = message.handle(),
        .checkReferences = hostCallback<InvokeReferenceCheck>(),
        .checkData = &pending,
    };
    const SignatureOutcome outcome
        = DigSigPrivHFT.verifyXMLSignature(&request, properties.handle());
    // Comes before the outcome is examined, so that the engine's own error reaches the caller and
    // not the failure that it caused in the host.
    if (pending.error)
        std::rethrow_exception(pending.error);
    RaiseSignatureFailure(outcome, "verify", message);
    // The host leaves its verdict in the properties. A number outside the known range is no
    // verdict, so it counts as invalid, as does an outcome that isn't done.
    const auto status = SignatureStatus(properties.getInt("status", 1));
    const bool isKnown = status >= SignatureStatus::blank && status <= SignatureStatus::trusted;
    return outcome == SignatureOutcome::done && isKnown ? status : SignatureStatus::invalid;
}
