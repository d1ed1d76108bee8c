/*
 * Checks a signature field's seed value dictionary against what the signer is about to use, and
 * settles the digest, the certification and the lock for the signature. The constructor does all
 * the work in one pass, and a field without such a dictionary keeps the defaults. Each unmet
 * demand writes its sentence into the same refusal, so a later one replaces an earlier one and the
 * person reads only the last. Callers have to look at refusal before they use the other members,
 * because those are filled in even when a demand fails.
 */
#include "pellumo/security/seed_values.h"

#include "pellumo/api/cryptography.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/cabinets.h"

#include <algorithm>
#include <openssl/evp.h>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

// Of an array of names or texts, or of one alone.
std::vector<std::string> wordsOf(CosObj list)
{
    // A lone name or text takes one turn of the loop as if it were an array of one. Objects of
    // other kinds add nothing, so a missing entry gives an empty list, which the callers read as
    // no demand.
    std::vector<std::string> words;
    const bool isArray = isKind(list, CosKind::array);
    for (std::int32_t i = 0; i < (isArray ? lengthOf(list) : 1); ++i) {
        const CosObj word = isArray ? itemOf(list, i) : list;
        if (isKind(word, CosKind::name))
            words.emplace_back(atomName(cos::getNameAtom(word)));
        else if (isKind(word, CosKind::string))
            words.push_back(script::toUTF8(script::fromTextString(model::bytesOf(word))));
    }
    return words;
}

std::string quoted(const std::vector<std::string>& words)
{
    // The comma depends on whether the list is still empty, so the words a and b become "a", "b".
    std::string list;
    for (const std::string& word : words)
        list += (list.empty() ? "\"" : ", \"") + word + '"';
    return list;
}

// Of the entry "Cert", whose flags are those of the cabinet.
CabCabinet certificateSpecification(CosObj demands)
{
    // Builds the cabinet that the certificate is held against. Lists are cabinets whose keys are
    // the positions "0", "1" and so on.
    const auto entry = [&](const char* key) { return entryOf(demands, internAtom(key)); };
    const auto addList = [&](HostCab cabinet, const char* key) {
        // The list is put into its cabinet while still empty, and the callers fill it afterwards
        // through the handle returned here.
        HostCab list = text::newCab();
        text::putCabCab(cabinet, key, list);
        return list;
    };
    CabCabinet specification{text::newCab()};
    text::putCabInt(specification.get(), "flags", integerOr(entry("Ff"), 0));
    // Certificates are binary, so their bytes go in as they stand and not by way of wordsOf.
    for (const auto& [key, own] : {std::pair{"Subject", "subject"}, {"Issuer", "issuer"}}) {
        HostCab certificates = addList(specification.get(), own);
        for (std::int32_t i = 0; i < lengthOf(entry(key)); ++i)
            putBinary(
                certificates, std::to_string(i).c_str(), model::bytesOf(itemOf(entry(key), i)));
    }
    // Both lists are put in even when the field has no such entry; they are then empty.
    for (const auto& [key, own] : {std::pair{"OID", "oid"}, {"KeyUsage", "keyUsage"}}) {
        HostCab texts = addList(specification.get(), own);
        for (int i = 0; const std::string& word : wordsOf(entry(key)))
            putText(texts, std::to_string(i++).c_str(), word);
    }
    // Each item is a dictionary of name parts and gets a cabinet of its own, in which only the
    // parts it really has appear.
    HostCab names = addList(specification.get(), "subjectDN");
    for (std::int32_t i = 0; i < lengthOf(entry("SubjectDN")); ++i) {
        const CosObj name = itemOf(entry("SubjectDN"), i);
        HostCab parts = addList(names, std::to_string(i).c_str());
        for (const char* part : {"CN", "O", "OU", "C", "L", "ST", "E"})
            for (const std::string& value : wordsOf(entryOf(name, internAtom(part))))
                putText(parts, part, value);
    }
    return specification;
}

}

SeedValues::SeedValues(CosObj field, const Identity& signer, const PrivateKey& own,
    const std::string& reason, Certification chosen)
    : digest{EVP_sha256()}
    , certification{chosen}
{
    // Bits of the entry "Ff" of the seed values. A set bit turns a wish into a demand; without it,
    // an unmet entry is passed over in silence.
    enum Requirement : std::int32_t {
        filter = 1,
        valueFormat = 2,
        reasons = 8,
        attestation = 16,
        revocation = 32,
        digests = 64,
        look = 256,
    };
    const CosObj seeds = entryOf(field, internAtom("SV"));
    // Refusal is still empty here, the digest is SHA-256 and the certification is the one the
    // person chose.
    if (!isDictionary(seeds))
        return;
    const std::int32_t required = integerOr(entryOf(seeds, "Ff"_atom), 0);
    const auto wanted = [&](const char* key) { return wordsOf(entryOf(seeds, internAtom(key))); };

    // The last match wins and the known digests run from the longest to the shortest, so a field
    // that lists SHA512 and SHA256 gets SHA256. A match is taken even where the entry is only a
    // wish.
    if (const auto digestNames = wanted("DigestMethod"); !digestNames.empty()) {
        const EVP_MD* chosen = nullptr;
        for (const EVP_MD* const known : {EVP_sha512(), EVP_sha384(), EVP_sha256()})
            for (std::string name : digestNames) {
                // Takes a copy of the name, since the refusal below quotes the names as the field
                // has them. "SHA-384" is looked up as "SHA384".
                std::erase(name, '-');
                if (EVP_MD_is_a(known, name.c_str()))
                    chosen = known;
            }
        if (chosen)
            digest = chosen;
        else if (required & digests)
            refusal = "the field asks for the digest " + quoted(digestNames);
    }
    // A missing list and a list of a single "." both mean that no reason may be given. With the
    // bit for reasons set, ["."] accepts an empty reason and refuses "Approved", while
    // ["Approved"] refuses an empty one.
    const auto allowed = wanted("Reasons");
    const bool allowsNone = allowed.empty() || (allowed.size() == 1 && allowed[0] == ".");
    if (required & reasons && (allowsNone ? !reason.empty() : !std::ranges::count(allowed, reason)))
        refusal = allowsNone ? "the field allows no reason"
                             : "the field asks for one of these reasons: " + quoted(allowed);
    // There is just one handler and one format to offer, so a demand is met only if the field's
    // list contains it.
    for (const auto& [requirement, key, own] :
        std::initializer_list<std::tuple<Requirement, const char*, const char*>>{
            {filter, "Filter", signatureHandlerName},
            {valueFormat, "SubFilter", signatureValueFormat}})
        if (const auto names = wanted(key);
            required & requirement && !names.empty() && !std::ranges::count(names, own))
            refusal = "the field asks for a signature by " + quoted(names);
    // This does not look at the bits in required, because the entry "Cert" brings flags of its
    // own, which certificateSpecification passes on.
    if (const CosObj certificates = entryOf(seeds, internAtom("Cert")); isDictionary(certificates)
        && !signer.certificate.meets(certificateSpecification(certificates).get(), own.issuers))
        refusal = "the field asks for another digital ID than \"" + signer.name() + '"';
    // A missing level becomes -1 and fails the range check, as does a number above 3, so kinds is
    // never read outside its four texts.
    const CosObj permissions = entryOf(seeds, internAtom("MDP"));
    if (const std::int32_t level = integerOr(entryOf(permissions, "P"_atom), -1);
        level >= 0 && level <= 3) {
        constexpr const char* kinds[] = {"no certification", "a certification \"allowNone\"",
            "a certification \"default\"", "a certification \"defaultAndComments\""};
        // The field's level replaces the person's choice even if they differ. Only someone who
        // chose a certification is refused: with level 2, choosing none is accepted and level 2 is
        // taken. The cast and kinds both count on the numbering of Certification.
        certification = static_cast<Certification>(level);
        if (chosen != Certification::none && chosen != certification)
            refusal = std::string{"the field asks for "} + kinds[level];
    }
    // These demands are refused whenever they are made. The table has to come after the level is
    // settled, because the row for the attestation reads certification as the field has set it.
    // The time stamp has its own "Ff", whose lowest bit makes it a demand.
    const CosObj revocationInfo = entryOf(seeds, internAtom("AddRevInfo"));
    for (const auto& [isWanted, what] : std::initializer_list<std::pair<bool, const char*>>{
             {integerOr(entryOf(entryOf(seeds, internAtom("TimeStamp")), "Ff"_atom), 0) & 1,
                 "a time stamp"},
             {required & revocation && isKind(revocationInfo, CosKind::boolean)
                     && cos::getBoolean(revocationInfo),
                 "proof that no certificate was revoked"},
             {required & attestation && certification != Certification::none
                     && !wanted("LegalAttestation").empty(),
                 "an attestation"},
             {required & look && !wanted("AppearanceFilter").empty(), "a look of its own"}})
        if (isWanted)
            refusal = std::string{"the field asks for "} + what + ", which cannot be had here";
    locksDocument = nameOf(entryOf(seeds, internAtom("LockDocument"))) == internAtom("true");
}

}
