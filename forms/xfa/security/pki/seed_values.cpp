/*
 * Translates what a form demands of certificates, for signers and for recipients, into the nested
 * cabinets that the host reads. Both kinds share one certificate specification, and signers add a
 * URL and the demands on the signature as a whole. Each cabinet carries its own flags, which tell
 * the demands that must be met from those that are only preferred. A flag for an optional list is
 * raised only where that list is put.
 */
#include "forms/xfa/security/pki/seed_values.h"

#include "forms/engine/base/base64.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/cryptography.h"

#include <algorithm>

namespace {

// The subfilter of signatures with RSA, SHA-1 and X.509 certificates in ISO 32000.
constexpr char subFilter[] = "adbe.x509.rsa_sha1";

CAS::Cab textList(const std::vector<xqString>& texts)
{
    CAS::Cab list = CAS::Cab::create();
    // The number of keys so far is the next index, so the texts are stored under 0, 1, 2 and so
    // on. This holds because the list starts out empty and receives nothing else here.
    for (const xqString& text : texts)
        list.putTextAdopt(list.numKeys(), NewASTextFromXQString(text));
    return list;
}

CAS::Cab certificateList(const std::vector<xqString>& texts)
{
    CAS::Cab list = CAS::Cab::create();
    for (const xqString& text : texts) {
        // Skipped before it takes an index, so the numbering has no gaps.
        if (text.isEmpty())
            continue;
        std::string bytes = DecodeBase64(text);
        // Removes the zeros in front: 00 30 82 becomes 30 82. If there is nothing but zeros, the
        // search finds no position and everything is erased.
        bytes.erase(0, bytes.find_first_not_of('\0'));
        list.putBinary(list.numKeys(), bytes.data(), static_cast<std::int32_t>(bytes.size()));
    }
    return list;
}

// A usage is a demand if it is 0 or 1, and any other number leaves it open. One demand is enough
// for the cabinet to be written and, without a given version, for version 2.
bool demandsKeyUsage(const CertificateFilter& seed)
{
    return std::ranges::any_of(
        seed.keyUsage, [](std::int32_t demand) { return demand == 0 || demand == 1; });
}

// Two types have other names at the host; the rest are passed on as the form has them.
xqString hostURLType(const xqString& type)
{
    return type == "enrollmentServer"       ? "Browser"_xq
        : type == "roamingCredentialServer" ? "ASSP"_xq
                                            : type;
}

// The subjects are passed separately because signers and recipients keep them in different fields,
// while the other demands come from the common filter.
CAS::Cab certificateSpecification(
    const CertificateFilter& seed, const std::vector<xqString>& subjects, bool subjectsRequired)
{
    CAS::Cab specification = CAS::Cab::create();
    std::int32_t flags = 0;
    // Stores a list and raises its flag in one step, so that no flag here can demand a list that
    // isn't there.
    const auto put = [&](const char* key, CAS::Cab list, bool isRequired, std::int32_t flag) {
        specification.putCab(key, std::move(list));
        flags |= isRequired ? flag : 0;
    };
    if (!subjects.empty())
        put("subject", certificateList(subjects), subjectsRequired, certificateSubjectRequired);
    if (!seed.issuers.empty())
        put("issuer", certificateList(seed.issuers), seed.issuersRequired,
            certificateIssuerRequired);
    if (!seed.oids.empty())
        put("oid", textList(seed.oids), seed.oidsRequired, certificatePolicyRequired);
    if (!seed.subjectDNs.empty()) {
        CAS::Cab names = CAS::Cab::create();
        StringKeyedMapListToCabs(seed.subjectDNs, names);
        put("subjectDN", std::move(names), seed.subjectDNsRequired, certificateSubjectNameRequired);
    }
    if (demandsKeyUsage(seed)) {
        CAS::Cab usage = CAS::Cab::create();
        // The numbers are copied into a list of unsigned ones, which is the type that the helper
        // reads.
        PutTriStateString(
            std::vector<std::uint32_t>(seed.keyUsage.begin(), seed.keyUsage.end()), usage);
        put("keyUsage", std::move(usage), seed.keyUsageRequired, certificateKeyUsageRequired);
    }
    specification.putInt("flags", flags);
    return specification;
}

CAS::Cab signerSpecification(const SignatureSeedValue& seed)
{
    CAS::Cab specification = certificateSpecification(seed, seed.subjects, seed.subjectsRequired);
    // Starts from the flags already stored, because the value put back at the end replaces them:
    // starting from 0 would lose the demands on subjects and issuers.
    std::int32_t flags = specification.getInt("flags", 0);
    if (!seed.certificateURL.isEmpty())
        specification.putTextAdopt("url", NewASTextFromXQString(seed.certificateURL));
    if (!seed.urlType.isEmpty()) {
        specification.putTextAdopt("url_type", NewASTextFromXQString(hostURLType(seed.urlType)));
        // The demand for the URL counts only along with a type.
        flags |= seed.urlRequired ? certificateURLRequired : 0;
    }
    specification.putInt("flags", flags);
    return specification;
}

}

CAS::Cab BuildCertificateSpec(const EncryptionFilterInfo& filter)
{
    CAS::Cab methods = textList(filter.encryptionMethods);
    // The flags share the cabinet with the numbered methods, so from here on numKeys is one more
    // than the number of methods.
    methods.putInt("flags", filter.encryptionMethodsRequired);
    CAS::Cab demands = CAS::Cab::create();
    demands.putCab("encryptionMethods", std::move(methods));
    demands.putCab("certspec",
        certificateSpecification(filter, filter.certificates, filter.certificatesRequired));
    return demands;
}

CAS::Cab MakeSeedValueCabinet(const SignatureSeedValue& seed)
{
    CAS::Cab values = CAS::Cab::create();
    // These two are raised from the start because their entries are put below whatever the form
    // says; the other flags depend on the form.
    std::int32_t flags = seedSubFilterRequired | seedDigestMethodRequired;
    if (!seed.handler.isEmpty()) {
        ASExtra.putCabAtom(values.handle(), "filter", Core.atomFromString(seed.handler.c_str()));
        flags |= seed.handlerRequired ? seedHandlerRequired : 0;
    }
    if (!seed.reasons.empty()) {
        values.putCab("reasons", textList(seed.reasons));
        flags |= seed.reasonsRequired ? seedReasonsRequired : 0;
    }
    ASExtra.putCabAtom(values.handle(), "subFilter", Core.atomFromString(subFilter));
    ASExtra.putCabAtom(values.handle(), "digestMethod", "SHA1"_atom);
    // A required time stamp is passed on even without a URL, and a URL without the requirement is
    // passed on with its flags at 0.
    if (seed.timeStampRequired || !seed.timeStampURL.isEmpty()) {
        CAS::Cab timeStamp = CAS::Cab::create();
        timeStamp.putInt("flags", seed.timeStampRequired);
        if (!seed.timeStampURL.isEmpty())
            timeStamp.putTextAdopt("url", NewASTextFromXQString(seed.timeStampURL));
        values.putCab("timeStampspec", std::move(timeStamp));
    }
    values.putCab("certspec", signerSpecification(seed));

    // Names of subjects, key usages and a URL type need version 2 of the seed values.
    const bool needsVersion2
        = !seed.subjectDNs.empty() || demandsKeyUsage(seed) || !seed.urlType.isEmpty();
    // A version that the form gives is taken as it is and becomes a demand. Otherwise the version
    // follows from the contents and no demand is made: a URL type alone gives 2, a list of reasons
    // alone gives 1.
    values.putDouble("version", seed.version != 0 ? seed.version : needsVersion2 ? 2 : 1);
    values.putInt("flags", flags | (seed.version != 0 ? seedVersionRequired : 0));
    return values;
}
