/*
 * Finds digital IDs and certificates in the program's data folder and opens their private keys. An
 * ID is a .p12 file with a .cer file of the same name beside it, so findIdentities can list it
 * without a password. unlock reads the key when it is needed, through askAndRead, which asks a
 * person if it must, and readKey, and keeps it for the rest of the run.
 */
#include "pellumo/security/identities.h"

#include "pellumo/security/openssl.h"
#include "pellumo/ui/dialogs.h"
#include "system/clock.h"
#include "system/folders.h"

#include <algorithm>
#include <map>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>

namespace pellumo::security {
namespace {

namespace fs = std::filesystem;

constexpr int passwordAttempts = 3;

// A folder that is missing or can't be read gives an empty list, because the iterator then equals
// the end. Sorted, since directories have no order that could be relied on.
std::vector<fs::path> filesIn(const char* folder)
{
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator entry{os::dataFolder() / "pellumo" / folder, error}, end;
         entry != end; entry.increment(error)) {
        if (std::error_code ignored; entry->is_regular_file(ignored))
            files.push_back(entry->path());
    }
    std::ranges::sort(files);
    return files;
}

// A file without a MAC has nothing to check a password against, so each one passes. An empty
// password is written in two ways in such files, as an empty string or as none at all, and both
// are tried.
bool isPassword(PKCS12& file, const std::string& password)
{
    return !PKCS12_mac_present(&file) || PKCS12_verify_mac(&file, password.c_str(), -1)
        || (password.empty() && PKCS12_verify_mac(&file, nullptr, 0));
}

// The 1 keeps OpenSSL's default provider at work beside the legacy one, which is unloaded again on
// return.
PrivateKey readKey(PKCS12& file, const std::string& password, const Identity& identity)
{
    // Many programs still write these files with RC2.
    const Owned<OSSL_PROVIDER, OSSL_PROVIDER_unload> legacy{
        OSSL_PROVIDER_try_load(nullptr, "legacy", 1)};
    EVP_PKEY* key = nullptr;
    X509* own = nullptr;
    STACK_OF(X509)* others = nullptr;
    // The result needs no look of its own: a failure leaves the key null, which is tested below.
    PKCS12_parse(&file, password.c_str(), &key, &own, &others);
    PrivateKey read{{key, EVP_PKEY_free}};
    X509_free(own);
    // Shifting empties the stack, so that only the stack itself is left to free. Both calls accept
    // null, for a file without further certificates.
    while (X509* issuer = sk_X509_shift(others))
        read.issuers.emplace_back(issuer);
    sk_X509_free(others);
    // The certificate comes from the .cer file, so nothing but this check ties it to the key.
    if (!key || !X509_check_private_key(identity.certificate.get(), key))
        return {.problem
            = "The digital ID \"" + identity.name() + "\" holds no key for its certificate."};
    return read;
}

Owned<PKCS12, PKCS12_free> openKeyFile(const Identity& identity)
{
    const Owned<BIO, BIO_free> stream{BIO_new_file(identity.keyFile.c_str(), "rb")};
    return Owned<PKCS12, PKCS12_free>{stream ? d2i_PKCS12_bio(stream.get(), nullptr) : nullptr};
}

PrivateKey askAndRead(const Identity& identity)
{
    const Owned<PKCS12, PKCS12_free> file = openKeyFile(identity);
    if (!file)
        return {.problem = "The digital ID \"" + identity.name() + "\" cannot be read."};
    // Tried first, so that nobody is asked for a password that the file doesn't need.
    if (isPassword(*file, ""))
        return readKey(*file, "", identity);
    for (int attempt = 0; attempt < passwordAttempts; ++attempt) {
        std::optional<std::string> answer
            = ui::person().givePassword(std::string{attempt > 0 ? "That password is wrong. " : ""}
                + "What is the password of the digital ID \"" + identity.name() + "\"?");
        if (!answer)
            break;
        const Secret password{*answer};
        // The dialog's copy is wiped before the password is tried, so it is gone on each way out
        // of the loop.
        OPENSSL_cleanse(answer->data(), answer->size());
        if (isPassword(*file, password.bytes))
            return readKey(*file, password.bytes, identity);
    }
    // Neither a key nor a problem: the person gave up, or was wrong three times.
    return {};
}

}

// Empty if it can. The first reason that applies is the one told, with the kind of key before the
// certificate's purpose and dates.
std::string Identity::whyItCannotSign() const
{
    // What every program checks in a PDF.
    const char* const kind
        = certificate.publicKey() ? EVP_PKEY_get0_type_name(certificate.publicKey()) : nullptr;
    if (const std::string_view known = kind ? kind : "unknown";
        known != "RSA" && known != "EC" && known != "DSA")
        return "The digital ID \"" + name() + "\" has a key (" + std::string{known}
        + ") whose signatures many programs call invalid.";
    std::time_t now = os::now();
    const X509* const own = certificate.get();
    // X509_cmp_time is negative for a time that is now or earlier, so an ID has expired in its
    // last second already.
    const char* const reason = !certificate.maySign()       ? "is not for signing"
        : X509_cmp_time(X509_get0_notAfter(own), &now) < 0  ? "has expired"
        : X509_cmp_time(X509_get0_notBefore(own), &now) > 0 ? "is not valid yet"
                                                            : nullptr;
    return reason ? "The digital ID \"" + name() + "\" " + reason + "." : std::string{};
}

std::vector<Identity> findIdentities()
{
    std::vector<Identity> identities;
    for (const fs::path& file : filesIn("ids")) {
        if (file.extension() != ".p12")
            continue;
        // The extension is replaced in a copy, as file itself is still needed for the key. An ID
        // whose .cer file gives no certificate is left out.
        if (const auto found = Certificate::fromFile(fs::path{file}.replace_extension(".cer"));
            !found.empty())
            identities.push_back({file, found.front()});
    }
    return identities;
}

bool opensIdentity(const std::string& password)
{
    return std::ranges::any_of(findIdentities(), [&](const Identity& identity) {
        const Owned<PKCS12, PKCS12_free> file = openKeyFile(identity);
        // A file that opens without a password proves nothing about this one. That also rules out
        // files without a MAC, for which isPassword accepts everything.
        return file && !isPassword(*file, "") && isPassword(*file, password);
    });
}

std::vector<Certificate> findTrustedCertificates()
{
    std::vector<Certificate> trusted;
    for (const fs::path& file : filesIn("trusted"))
        std::ranges::move(Certificate::fromFile(file), std::back_inserter(trusted));
    return trusted;
}

std::vector<Certificate> findKnownCertificates()
{
    std::vector<Certificate> known;
    for (const char* folder : {"ids", "trusted"}) {
        for (const fs::path& file : filesIn(folder)) {
            for (const Certificate& certificate : Certificate::fromFile(file)) {
                // A certificate in both folders is listed once, at its place among the IDs.
                if (std::ranges::count(known, certificate) == 0)
                    known.push_back(certificate);
            }
        }
    }
    return known;
}

PrivateKey unlock(const Identity& identity)
{
    // By their certificates. Never taken down: OpenSSL may have ended by then.
    static auto& unlocked = *new std::map<std::string, PrivateKey>;
    // Makes an empty entry at first. It stays empty if no key could be read, so the next call asks
    // again, while a key once read is returned without a question.
    PrivateKey& key = unlocked[identity.certificate.toDER()];
    if (!key.key)
        key = askAndRead(identity);
    return key;
}

std::optional<std::size_t> askForOne(const std::string& question, std::vector<std::string> options)
{
    // Counted before options is moved away. No answer, several, or an index beyond the options all
    // give nullopt.
    const std::size_t count = options.size();
    const std::vector<std::size_t> answer = ui::person().choose({question, std::move(options)});
    return answer.size() == 1 && answer[0] < count ? std::optional{answer[0]} : std::nullopt;
}

}
