/*
 * Signs XML through the host's signature service. A successful begin chooses the digest, lets the
 * host prepare a signer and files what the host returned under a new context number. The fill
 * methods then write the algorithms and properties of that context into the XML, and sign spends
 * the record to get the signature value and to list the certificates. The handler data, the digest
 * and the kind of key are kept once per object, so another begin discards those of the one before.
 * fillSignatureMethod has to run before sign, which relies on the kind of key found there.
 */
#include "forms/xfa/security/pki/host_pki.h"

#include "forms/engine/base/base64.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/pki/host_answers.h"
#include "forms/xfa/security/pki/property_xml.h"
#include "forms/xfa/security/pki/seed_values.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/doravizur_urovar.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

bool permitsSigning(PDDoc document)
{
    // A result of 0 means that the host grants the operation. Either filling in or modifying is
    // enough, and without a document there is nothing to ask.
    return !document
        || PDModel.checkDocPermission(document, permissionSignature, fillInOperation, nullptr) == 0
        || PDModel.checkDocPermission(document, permissionSignature, modifyOperation, nullptr) == 0;
}

// Lent by the cabinet.
std::string_view certificateAt(const CAS::Cab& chain, std::int32_t index)
{
    std::int32_t length = 0;
    const void* bytes = ASExtra.getCabBinary(chain.handle(), CAS::CabKey(index).text(), &length);
    // The length counts only if the host returned bytes, so an index that holds none gives an
    // empty view, which callers test for.
    return {static_cast<const char*>(bytes), bytes ? static_cast<std::size_t>(length) : 0};
}

KeyKind keyKindOf(std::string_view certificate)
{
    const CAS::Cab info = CAS::Cab::create();
    DoravizurUrovar.getCertificateInfo(certificate.data(), certificate.size(), info.handle());
    const std::string algorithm = info.getText("pubKeyAlgorithm").utf8();
    // Any other algorithm ends the signing with its name in the message, since a KeyKind is needed
    // both for the method's URI and for the form of the value.
    if (algorithm != "RSA" && algorithm != "DSA")
        ThrowEngineMessage(xqMessage(SecurityError::unknownSignatureMethod, xqString(algorithm)));
    return algorithm == "RSA" ? KeyKind::rsa : KeyKind::dsa;
}

DigestCode chooseDigest(const SignatureSeedValue* seed)
{
    constexpr std::pair<std::string_view, DigestCode> known[] = {{"SHA256", DigestCode::sha256},
        {"SHA512", DigestCode::sha512}, {"SHA384", DigestCode::sha384},
        {"RIPEMD160", DigestCode::ripemd160}, {"SHA1", DigestCode::sha1}};
    // The table's order decides, not the order in the form: a seed value that lists SHA1 and
    // SHA512 gives SHA512. Without a seed value, or when none of its names is known here, the
    // result is SHA256.
    for (const auto& [name, code] : known)
        if (seed && std::ranges::count(seed->digestMethods, xqString(name)) > 0)
            return code;
    return DigestCode::sha256;
}

std::string valueForXML(std::string_view value, KeyKind key)
{
    // Only DSA values differ between the host and XML, so an RSA value goes through unchanged.
    if (key != KeyKind::dsa)
        return std::string(value);
    HostBytes converted;
    DoravizurUrovar.dsaSignatureToXML(
        value.data(), value.size(), &converted.data, &converted.length);
    return std::string(converted.view());
}

}

void piXFAPellumoPKI::reset()
{
    signerKey_ = KeyKind::rsa;
    handlerData_.reset();
    handlerLength_ = 0;
}

std::optional<PKI_Base::Context> piXFAPellumoPKI::begin(Mode mode, const DSigOptions& options)
{
    // Drops what an earlier begin left, so that sign can't go on with old handler data if this
    // call returns early.
    reset();
    if (!DigSigPrivHFT || !DoravizurUrovar)
        return std::nullopt;
    // Verifying needs no signer prepared and files no record; 0 merely tells the caller that the
    // service is there.
    if (mode == Mode::verifying)
        return 0;

    digestCode_ = chooseDigest(options.seedValue);
    CAS::Cab seedValues
        = options.seedValue ? MakeSeedValueCabinet(*options.seedValue) : CAS::Cab::create();
    seedValues.putTextAdopt("summary", NewASTextFromXQString(options.summary));
    // The form's handler is passed on as a demand only if the flag says so; otherwise the host
    // gets Atom::none, although the seed values may still name a handler.
    const bool requiresHandler = seedValues.getInt("flags", 0) & seedHandlerRequired;
    HandlerRecord record;
    const CAS::Text message;
    SignatureHandlerInfo info{
        .document = document_,
        .requiredHandler = requiresHandler ? seedValues.getAtom("filter", Atom::none) : Atom::none,
        .handlerArgument = options.handlerArgument,
        .signatureInfo = options.signatureInfo,
        .digestCode = digestCode_,
        .seedValues = seedValues.handle(),
        .flags = options.flags,
        .certificates = record.certificates.handle(),
        .signatureProperties = record.signatureProperties.handle(),
        .buildProperties = record.buildProperties.handle(),
        .errorMessage = message.handle(),
    };
    HostBytes handler;
    const SignatureOutcome outcome
        = DigSigPrivHFT.beginXMLSignature(&info, &handler.length, &handler.data);
    // Raises the failures that deserve an error. An outcome that passes here without being done
    // ends the signing quietly with no context.
    RaiseSignatureFailure(outcome, "sign", message);
    if (outcome != SignatureOutcome::done)
        return std::nullopt;
    // The caller judges the first certificate before anything is stored, so a refused signer
    // leaves neither a record nor handler data behind.
    if (options.acceptsSigner && !options.acceptsSigner(certificateAt(record.certificates, 0)))
        return std::nullopt;
    // The exchange empties the local holder, so that the handler data has one owner.
    handlerData_.reset(std::exchange(handler.data, nullptr));
    handlerLength_ = handler.length;
    // The cabinets that the host filled move into the map and stay there until sign takes them out
    // by the same number.
    records_.emplace(nextContext_, std::move(record));
    return nextContext_++;
}

void piXFAPellumoPKI::fillDigestMethod(xqElementImpl& digestMethod)
{
    digestMethod.setAttribute("Algorithm"_xa, GetDigestURI(digestCode_));
}

void piXFAPellumoPKI::fillSignatureMethod(xqElementImpl& signatureMethod, Context context)
{
    const auto record = records_.find(context);
    if (record == records_.end())
        return;
    // The kind of key comes from the first certificate and is kept for sign. If there is none, the
    // kind stays as it was, which is RSA after begin.
    if (const std::string_view signer = certificateAt(record->second.certificates, 0);
        !signer.empty())
        signerKey_ = keyKindOf(signer);
    // XML Signature has no other form for DSA.
    const DigestCode digest = signerKey_ == KeyKind::dsa ? DigestCode::sha1 : digestCode_;
    signatureMethod.setAttribute("Algorithm"_xa, GetSignatureMethodURI({signerKey_, digest}));
}

bool piXFAPellumoPKI::fillSignatureProperties(xqElementImpl& properties, Context context)
{
    const auto record = records_.find(context);
    if (record == records_.end())
        return false;
    const bool hasOwn
        = WriteSignatureProperty(properties, "PROP_Sig"_xa, record->second.signatureProperties);
    // The call stands before hasOwn because the operator stops at the first true: the other way
    // round, a written PROP_Sig would keep Prop_Build from being written.
    return WriteSignatureProperty(properties, "Prop_Build"_xa, record->second.buildProperties)
        || hasOwn;
}

std::string piXFAPellumoPKI::sign(
    std::string_view data, xqElementImpl& keyInfo, Context context, const DSigOptions&)
{
    if (!permitsSigning(document_))
        ThrowEngineMessage(xqMessage::collecting(SecurityError::serviceFailed).addParam("sign"));
    if (!handlerData_)
        return {};
    // Taking the record out of the map means that a context serves for one signature. The record
    // then lives until the end of this call, which the certificate list below needs.
    const auto record = records_.extract(context);
    if (!record)
        ThrowEngineText("Unexpected NULL found during signing."_xq);

    const CAS::Text message;
    SignRequest request{.data = data.data(),
        .length = static_cast<std::uint32_t>(data.size()),
        .errorMessage = message.handle()};
    // The handler data passes to the host here, whatever the outcome, and its length is cleared
    // along with it.
    const SignatureOutcome outcome = DigSigPrivHFT.signXMLSignature(
        std::exchange(handlerLength_, 0), handlerData_.release(), &request);
    // Takes over the host's signature before the outcome is examined, so that it is released even
    // if the next line throws.
    const HostMemory<char> value(request.signature);
    RaiseSignatureFailure(outcome, "sign", message);
    if (outcome != SignatureOutcome::done)
        return {};

    const CAS::Cab& chain = record.mapped().certificates;
    xqElementImpl& list = AppendElement(keyInfo, GetDSigNamespace(), "X509Data"_xa);
    // The certificates are stored under 0, 1, 2 and so on and are written in that order, with the
    // signer's first.
    for (std::int32_t i = 0; i < chain.numKeys(); ++i)
        AppendText(AppendElement(list, GetDSigNamespace(), "X509Certificate"_xa),
            EncodeBase64(certificateAt(chain, i), true));
    return valueForXML({value.get(), request.signatureLength}, signerKey_);
}
