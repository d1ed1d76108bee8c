#include "pellumo/security/seed_values.h"

#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"

#include <algorithm>
#include <openssl/evp.h>
#include <vector>

namespace pellumo::security {

using namespace model;

namespace {

// Of an array of names or texts, or of one alone.
std::vector<std::string> wordsOf(CosObj list)
{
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
    std::string list;
    for (const std::string& word : words)
        list += (list.empty() ? "\"" : ", \"") + word + '"';
    return list;
}

}

SeedValues::SeedValues(CosObj field, const std::string& reason, Certification chosen)
    : digest{EVP_sha256()}
    , certification{chosen}
{
    enum Requirement : std::int32_t { filter = 1, valueFormat = 2, reasons = 8, digests = 64 };
    const CosObj seeds = entryOf(field, internAtom("SV"));
    if (!isDictionary(seeds))
        return;
    const std::int32_t required = integerOr(entryOf(seeds, "Ff"_atom), 0);
    const auto wanted = [&](const char* key) { return wordsOf(entryOf(seeds, internAtom(key))); };

    if (const auto digestNames = wanted("DigestMethod"); !digestNames.empty()) {
        const EVP_MD* chosen = nullptr;
        for (const EVP_MD* const known : {EVP_sha512(), EVP_sha384(), EVP_sha256()})
            for (std::string name : digestNames) {
                std::erase(name, '-');
                if (EVP_MD_is_a(known, name.c_str()))
                    chosen = known;
            }
        if (chosen)
            digest = chosen;
        else if (required & digests)
            refusal = "the field asks for the digest " + quoted(digestNames);
    }
    const auto allowed = wanted("Reasons");
    const bool allowsNone = allowed.empty() || (allowed.size() == 1 && allowed[0] == ".");
    if (required & reasons && (allowsNone ? !reason.empty() : !std::ranges::count(allowed, reason)))
        refusal = allowsNone ? "the field allows no reason"
                             : "the field asks for one of these reasons: " + quoted(allowed);
    for (const auto& [requirement, key, own] :
        std::initializer_list<std::tuple<Requirement, const char*, const char*>>{
            {filter, "Filter", signatureHandlerName},
            {valueFormat, "SubFilter", signatureValueFormat}})
        if (const auto names = wanted(key);
            required & requirement && !names.empty() && !std::ranges::count(names, own))
            refusal = "the field asks for a signature by " + quoted(names);
    if (integerOr(entryOf(entryOf(seeds, internAtom("TimeStamp")), "Ff"_atom), 0) & 1)
        refusal = "the field asks for a time stamp, which cannot be had here";
    const CosObj permissions = entryOf(seeds, internAtom("MDP"));
    if (const std::int32_t level = integerOr(entryOf(permissions, "P"_atom), -1);
        level >= 0 && level <= 3) {
        constexpr const char* kinds[] = {"no certification", "a certification \"allowNone\"",
            "a certification \"default\"", "a certification \"defaultAndComments\""};
        certification = static_cast<Certification>(level);
        if (chosen != Certification::none && chosen != certification)
            refusal = std::string{"the field asks for "} + kinds[level];
    }
    locksDocument = nameOf(entryOf(seeds, internAtom("LockDocument"))) == internAtom("true");
}

}
