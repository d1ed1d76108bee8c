/*
 * Signs and verifies XML data for a form. beginXMLSignature checks the form's demands, lets the
 * person choose a digital ID and a reason, unlocks the key and leaves it in consents() under the
 * bytes it hands out as handler. signXMLSignature takes that entry out again and signs with it, so
 * it must follow a successful begin. verifyXMLSignature needs neither: judge finds status and
 * signer, which go to the caller's properties and, where a script object is given, to the script.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/script/script.h"
#include "pellumo/security/cabinets.h"
#include "pellumo/security/identities.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"
#include "system/clock.h"
#include "system/evaluation_time.h"

#include <algorithm>
#include <ctime>
#include <map>

namespace pellumo::security {
namespace {

constexpr char handlerName[] = "Pellumo.XMLSignature";
constexpr std::size_t maximumCertificatesOfKey = 16; // each costs a search through all others

// What the person has agreed to, by the handler's bytes: one signature each.
struct Consent {
    std::shared_ptr<EVP_PKEY> key;
    DigestCode digest;
};
std::map<std::string, Consent>& consents()
{
    // Never destroyed, so no key is freed at exit, when OpenSSL may already have shut down.
    static auto& consents = *new std::map<std::string, Consent>;
    return consents;
}

SignatureOutcome fail(HostText message, const std::string& text)
{
    ui::setUTF8(message, text);
    return SignatureOutcome::failedWithMessage;
}

// Empty for none; nothing when the person cancels.
std::optional<std::string> chooseReason(HostCab seedValues)
{
    const std::vector<std::string> reasons = textsIn(cabinetAt(seedValues, "reasons"));
    if (reasons.empty())
        return "";
    std::vector<std::string> options = reasons;
    if (!hasFlag(seedValues, seedReasonsRequired))
        options.emplace_back("No reason");
    // One option is left when a single reason is required, and then nobody is asked. "No reason"
    // stands last, at index reasons.size(), which the return turns into an empty text.
    const auto chosen = options.size() == 1 ? 0 : askForOne("Why do you sign?", options);
    if (!chosen)
        return std::nullopt;
    return *chosen < reasons.size() ? reasons[*chosen] : "";
}

std::string timeNow()
{
    const std::time_t now = os::now();
    std::tm parts{};
    return writeUTC(*gmtime_r(&now, &parts));
}

// The signer is empty when no certificate was found or none fits the signature. When the
// references fail, it is still given.
struct Verdict {
    SignatureStatus status;
    std::optional<Certificate> signer;
};

Verdict judge(const VerifyRequest& request)
{
    std::vector<Certificate> candidates = certificatesIn(request.certificates);
    const std::vector<const CabCabinet*> hints = valuesIn<CabCabinet>(request.certificates);
    const std::vector<Certificate> known = findKnownCertificates();
    // A hint names a certificate without containing it, so it is looked up among the known ones.
    std::ranges::copy_if(
        known, std::back_inserter(candidates), [&](const Certificate& certificate) {
            return std::ranges::any_of(
                hints, [&](const CabCabinet* hint) { return certificate.isNamedBy(hint->get()); });
        });
    if (candidates.empty())
        return {SignatureStatus::unknown};

    // The signer is whoever has the key, wherever he stands in the list.
    std::vector<Certificate> signers;
    std::ranges::copy_if(
        candidates, std::back_inserter(signers), [&](const Certificate& certificate) {
            return verifyWithKey(certificate.publicKey(), digestName(request.digestCode),
                {request.data, request.length}, {request.signature, request.signatureLength});
        });
    if (signers.empty())
        return {SignatureStatus::invalid};
    // The callback is optional. A failure after the time has run out proves nothing about the
    // data, so it gives unknown and not invalid.
    if (request.checkReferences && !request.checkReferences(request.checkData)) {
        const bool isTimeUp = os::EvaluationTime::left() <= std::chrono::milliseconds{0};
        return {isTimeUp ? SignatureStatus::unknown : SignatureStatus::invalid, signers.front()};
    }

    // One key may have several certificates, such as one that has run out and its renewal.
    candidates.insert(candidates.end(), known.begin(), known.end());
    const std::vector<Certificate> trusted = findTrustedCertificates();
    // The test keeps begin() + 16 within the list. Certificates sent with the signature stand
    // first and so are the last to be cut.
    if (signers.size() > maximumCertificatesOfKey)
        signers.erase(signers.begin() + maximumCertificatesOfKey, signers.end());
    // The known certificates joined the candidates after the signers were picked, so one that no
    // hint names cannot become the signer here.
    for (const Certificate& signer : signers) {
        if (signer.isTrusted(candidates, trusted))
            return {SignatureStatus::trusted, signer};
    }
    return {SignatureStatus::valid, signers.front()};
}

bool dropSignatureInfo(ScriptObject object)
{
    // Clearing the pointer below keeps a later call, by tellScript or as finalizer, from
    // destroying the cabinet twice.
    if (void* info = script::getPrivateData(object, "signatureInfo"))
        text::destroyCab(static_cast<HostCab>(info));
    script::setPrivateData(object, "signatureInfo", nullptr);
    return true;
}

// From the certificate alone: the signature's properties say what anybody has written there.
void tellScript(ScriptObject object, const Verdict& verdict)
{
    std::unique_ptr<HostCabRecord, DestroyCab> info{text::newCab()};
    text::putCabInt(info.get(), "status", static_cast<std::int32_t>(verdict.status));
    if (verdict.signer) {
        putText(info.get(), "signer", verdict.signer->holder());
        putBinary(info.get(), "certificate", verdict.signer->toDER());
        text::putCabInt(info.get(), "isOwn",
            std::ranges::count(findIdentities(), *verdict.signer, &Identity::certificate) > 0);
        verdict.signer->describe(info.get());
    }
    // The old info goes once the new one is complete. After release the object holds the cabinet,
    // and dropSignatureInfo frees it as finalizer.
    dropSignatureInfo(object);
    script::setPrivateData(object, "signatureInfo", info.release());
    script::setFinalizer(object, dropSignatureInfo);
}

}

SignatureOutcome beginXMLSignature(
    SignatureHandlerInfo* info, std::size_t* handlerLength, char** handler)
{
    if (info->requiredHandler != Atom::none && info->requiredHandler != internAtom(handlerName))
        return fail(info->errorMessage,
            std::string{"The form requires the signature handler \""}
                + atomName(info->requiredHandler) + "\".");
    if (hasFlag(cabinetAt(info->seedValues, "timeStampspec"), 1))
        return fail(
            info->errorMessage, "The form requires a time stamp, which cannot be had here.");

    std::vector<Certificate> known = findKnownCertificates();
    std::vector<Identity> identities = findIdentities();
    std::erase_if(identities, [&](const Identity& identity) {
        return !canSignXML(identity.certificate.publicKey())
            || !identity.certificate.meets(cabinetAt(info->seedValues, "certspec"), known);
    });
    if (identities.empty())
        return fail(info->errorMessage, "You have no digital ID that may sign this form.");

    std::vector<std::string> names;
    // Taken after the filter, so that the chosen index fits identities too.
    std::ranges::transform(identities, std::back_inserter(names), &Identity::name);
    const auto chosen = askForOne("The form wants to sign data."
            + textAt(info->seedValues, "summary") + " With which digital ID do you sign?",
        names);
    // Cancelling the first question skips the second and leaves no reason either, so past the next
    // test chosen is certain to hold a value.
    const auto reason = chosen ? chooseReason(info->seedValues) : std::nullopt;
    if (!reason)
        return SignatureOutcome::declined;
    const Identity& identity = identities[*chosen];
    if (const std::string problem = identity.whyItCannotSign(); !problem.empty())
        return fail(info->errorMessage, problem);
    const PrivateKey own = unlock(identity);
    // No key and no problem to tell counts as the person's refusal, not as a failure.
    if (!own.key)
        return own.problem.empty() ? SignatureOutcome::declined
                                   : fail(info->errorMessage, own.problem);

    known.insert(known.begin(), own.issuers.begin(), own.issuers.end());
    for (const Certificate& link : identity.certificate.chain(known))
        putBinary(info->certificates, nullptr, link.toDER());
    putText(info->signatureProperties, "Name", identity.certificate.holder());
    putText(info->signatureProperties, "Time", timeNow());
    if (!reason->empty())
        putText(info->signatureProperties, "Reason", *reason);
    text::putCabAtom(info->buildProperties, "Filter", internAtom(handlerName));

    const bool isDSA = EVP_PKEY_base_id(own.key.get()) == EVP_PKEY_DSA; // which has one form alone
    // Stored after the checks, so that a refusal or failure above leaves no consent behind. A
    // second begin with the same ID replaces the entry.
    consents()[identity.name()] = {own.key, isDSA ? DigestCode::sha1 : info->digestCode};
    handOut(identity.name(), handler, handlerLength);
    return SignatureOutcome::done;
}

SignatureOutcome signXMLSignature(std::size_t handlerLength, char* handler, SignRequest* request)
{
    // The handler's memory belongs to this function from here on and is freed on every return.
    const std::unique_ptr<char, FreeMemory> taken{handler};
    // Taken out and not just looked up: a consent is good for one try, even one that fails, and
    // another call with the same bytes is declined.
    const auto consent = consents().extract(std::string{handler, handlerLength});
    if (!consent)
        return SignatureOutcome::declined;
    const auto value = signWithKey(*consent.mapped().key, digestName(consent.mapped().digest),
        {request->data, request->length});
    if (!value)
        return SignatureOutcome::failed;
    request->signature = copyForCaller(*value);
    request->signatureLength = static_cast<std::uint32_t>(value->size());
    return SignatureOutcome::done;
}

SignatureOutcome verifyXMLSignature(VerifyRequest* request, HostCab properties)
{
    const Verdict verdict = judge(*request);
    text::putCabInt(properties, "status", static_cast<std::int32_t>(verdict.status));
    if (request->signatureInfo)
        tellScript(request->signatureInfo, verdict);
    // Done means that the check was carried out; whether the signature holds is told by the
    // status.
    return SignatureOutcome::done;
}

}
