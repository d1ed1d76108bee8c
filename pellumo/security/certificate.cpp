/*
 * Wraps OpenSSL's X.509 calls: reads certificates from DER or PEM, writes out their names, dates
 * and numbers, and judges them against issuers, trusted certificates and the demands in a cabinet.
 * The judging builds on isIssuedBy, which chain follows link by link and meets applies to listed
 * issuers, while isTrusted leaves the path to OpenSSL. Cabinets of certificates are decoded by
 * certificatesIn, through fromDER. The free functions at the end offer the same to callers that
 * hold raw bytes or a HostCertificate.
 */
#include "pellumo/security/certificate.h"

#include "pellumo/security/cabinets.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"
#include "pellumo/ui/dialogs.h"
#include "system/clock.h"

#include <algorithm>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

// What a HostCertificate points to. Its copy keeps the shared X509 alive until releaseCertificate
// deletes the record.
struct HostCertificateRecord {
    pellumo::security::Certificate certificate;
};

namespace pellumo::security {
namespace {

using Stream = Owned<BIO, BIO_free>;

// The view borrows the bytes of the string, so it must not outlive the certificate they belong to.
// Null, as for an absent extension, gives an empty view.
std::string_view viewOf(const ASN1_STRING* string)
{
    if (!string)
        return {};
    return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(string)),
        static_cast<std::size_t>(ASN1_STRING_length(string))};
}

std::string utf8Text(const X509_NAME* name)
{
    const Stream stream{BIO_new(BIO_s_mem())};
    // Without ASN1_STRFLGS_ESC_MSB in the flags, letters beyond ASCII stay UTF-8 instead of
    // becoming backslashes and hexadecimal digits.
    X509_NAME_print_ex(stream.get(), name, 0, XN_FLAG_RFC2253 & ~ASN1_STRFLGS_ESC_MSB);
    char* text = nullptr;
    // The text belongs to the stream, so it is copied before the stream is freed.
    const long length = BIO_get_mem_data(stream.get(), &text);
    return length > 0 ? std::string(text, static_cast<std::size_t>(length)) : std::string{};
}

std::string utf8Text(const ASN1_TIME* time)
{
    std::tm parts{};
    return ASN1_TIME_to_tm(time, &parts) ? writeUTC(parts) : "";
}

// The values of an attribute, such as "CN" or "2.5.4.3".
std::vector<std::string> valuesOf(const X509_NAME* name, const char* attribute)
{
    std::string capitals = attribute;
    std::ranges::transform(
        capitals, capitals.begin(), [](unsigned char c) { return std::toupper(c); });
    // OBJ_txt2obj knows short names, long names and dotted numbers, but minds their case. So "cn"
    // fails here and succeeds below as "CN", while "e" and "E" both become "emailAddress". An
    // attribute unknown either way leaves the list empty.
    Owned<ASN1_OBJECT, ASN1_OBJECT_free> type{
        OBJ_txt2obj(capitals == "E" ? "emailAddress" : attribute, 0)};
    if (!type)
        type.reset(OBJ_txt2obj(capitals.c_str(), 0));

    std::vector<std::string> values;
    // The search starts after index i, so -1 begins with the first entry, and each hit is where
    // the next search starts. A negative answer ends it.
    for (int i = -1; type && (i = X509_NAME_get_index_by_OBJ(name, type.get(), i)) >= 0;) {
        unsigned char* text = nullptr;
        if (ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, i))) >= 0)
            values.emplace_back(reinterpret_cast<char*>(text));
        OPENSSL_free(text);
    }
    return values;
}

std::vector<std::string> subjectValues(const X509* certificate, const char* attribute)
{
    return valuesOf(X509_get_subject_name(certificate), attribute);
}

std::string lastOf(const std::vector<std::string>& values)
{
    return values.empty() ? std::string{} : values.back();
}

// Each key of the parts is an attribute, and its text must equal one of the subject's values for
// it. With {"CN": "Ann", "OU": "Sales"}, a subject with the units "Sales" and "Export" passes if
// its common name is "Ann". Entries that are not texts demand nothing.
bool hasSubjectParts(const X509* certificate, const HostCabRecord& parts)
{
    return std::ranges::all_of(parts.entries, [&](const auto& numbered) {
        const auto& [attribute, value] = numbered.second;
        const auto* text = std::get_if<CabText>(&value);
        return !text
            || std::ranges::count(
                   subjectValues(certificate, attribute.c_str()), ui::toUTF8(text->get()))
            > 0;
    });
}

bool hasPolicy(const X509* certificate, const std::vector<std::string>& identifiers)
{
    const Owned<CERTIFICATEPOLICIES, CERTIFICATEPOLICIES_free> policies{
        static_cast<CERTIFICATEPOLICIES*>(
            X509_get_ext_d2i(certificate, NID_certificate_policies, nullptr, nullptr))};
    // Without the extension the list is null, its count is -1 and the loop doesn't run. One policy
    // in common is enough.
    for (int i = 0; i < sk_POLICYINFO_num(policies.get()); ++i) {
        char identifier[128] = "";
        // The last argument, 1, asks for dotted numbers even where OpenSSL knows a name, as the
        // identifiers are compared in that form.
        OBJ_obj2txt(
            identifier, sizeof identifier, sk_POLICYINFO_value(policies.get(), i)->policyid, 1);
        if (std::ranges::count(identifiers, identifier) > 0)
            return true;
    }
    return false;
}

// "1" must be set, "0" must be clear. A certificate that says nothing allows everything.
bool hasKeyUsage(X509* certificate, std::string_view demands)
{
    constexpr std::uint32_t bits[]
        = {KU_DIGITAL_SIGNATURE, KU_NON_REPUDIATION, KU_KEY_ENCIPHERMENT, KU_DATA_ENCIPHERMENT,
            KU_KEY_AGREEMENT, KU_KEY_CERT_SIGN, KU_CRL_SIGN, KU_ENCIPHER_ONLY, KU_DECIPHER_ONLY};
    // OpenSSL sets all bits when the extension is absent, so such a certificate meets any "1" but
    // fails at a "0".
    const std::uint32_t usage = X509_get_key_usage(certificate);
    // Character i speaks of bits[i]. For "10", a certificate with just the digital signature
    // passes; one with non-repudiation too fails at the second character. Other characters leave
    // the bit open, and those after the ninth are ignored.
    for (std::size_t i = 0; i < std::min(demands.size(), std::size(bits)); ++i) {
        if (demands[i] == (usage & bits[i] ? '0' : '1'))
            return false;
    }
    return true;
}

// X509_check_issued compares names and identifiers, which is quick but proves no signature;
// X509_verify then checks that the issuer's key really signed the certificate.
bool isIssuedBy(const Certificate& certificate, const Certificate& issuer)
{
    return X509_check_issued(issuer.get(), certificate.get()) == X509_V_OK
        && X509_verify(certificate.get(), issuer.publicKey()) == 1;
}

// Programs differ in the spaces between the parts.
bool isSameName(std::string a, std::string b)
{
    // "CN=Ann, C=DE" and "CN=Ann,C=DE" become equal. Two empty names don't match, or a hint
    // without a name would fit a certificate without one.
    std::erase(a, ' ');
    std::erase(b, ' ');
    return !a.empty() && a == b;
}

// Not its certificates.
void freeList(STACK_OF(X509) * list)
{
    sk_X509_free(list);
}

}

// Takes over the caller's reference; the last copy to go frees it.
Certificate::Certificate(X509* adopted)
    : certificate_{adopted, X509_free}
{
}

std::optional<Certificate> Certificate::fromDER(std::string_view bytes)
{
    // d2i_X509 moves this pointer past what it read, hence a variable of its own. Bytes after the
    // first certificate are not looked at.
    const unsigned char* position = bytesOf(bytes);
    X509* read
        = bytes.empty() ? nullptr : d2i_X509(nullptr, &position, static_cast<long>(bytes.size()));
    return read ? std::optional{Certificate{read}} : std::nullopt;
}

std::vector<Certificate> Certificate::fromFile(const std::filesystem::path& file)
{
    std::vector<Certificate> found;
    const Stream stream{BIO_new_file(file.c_str(), "rb")};
    if (!stream)
        return found;
    while (X509* read = PEM_read_bio_X509(stream.get(), nullptr, nullptr, nullptr))
        found.emplace_back(read);
    // The PEM attempt has used up the stream, so it goes back to the start before trying DER. File
    // streams report a successful reset with 0.
    if (found.empty() && BIO_reset(stream.get()) == 0) {
        if (X509* read = d2i_X509_bio(stream.get(), nullptr))
            found.emplace_back(read);
    }
    return found;
}

// Borrowed from the certificate: the caller must not free it.
EVP_PKEY* Certificate::publicKey() const
{
    return X509_get0_pubkey(get());
}

std::string Certificate::toDER() const
{
    return encode(get(), i2d_X509);
}

std::string Certificate::subject() const
{
    return utf8Text(X509_get_subject_name(get()));
}

std::string Certificate::issuer() const
{
    return utf8Text(X509_get_issuer_name(get()));
}

std::string Certificate::holder() const
{
    const std::vector<std::string> names = subjectValues(get(), "CN");
    return names.empty() ? subject() : names.back();
}

std::string Certificate::subjectPart(const char* attribute) const
{
    return lastOf(subjectValues(get(), attribute));
}

std::string Certificate::issuerPart(const char* attribute) const
{
    return lastOf(valuesOf(X509_get_issuer_name(get()), attribute));
}

std::string Certificate::serialNumber() const
{
    return toHex(viewOf(X509_get0_serialNumber(get())));
}

// One that says nothing of its usage is for any.
bool Certificate::maySign() const
{
    // Either bit is enough.
    return X509_get_key_usage(get()) & (KU_DIGITAL_SIGNATURE | KU_NON_REPUDIATION);
}

void Certificate::describe(HostCab info) const
{
    const char* algorithm = publicKey() ? EVP_PKEY_get0_type_name(publicKey()) : nullptr;
    putText(info, "pubKeyAlgorithm", algorithm ? algorithm : "");
    putText(info, "subject", subject());
    putText(info, "issuer", issuer());
    putText(info, "validFrom", utf8Text(X509_get0_notBefore(get())));
    putText(info, "validTo", utf8Text(X509_get0_notAfter(get())));
}

std::vector<Certificate> Certificate::chain(std::span<const Certificate> others) const
{
    // Starts with the certificate itself and adds the first of the others that issued the last
    // link. Those already in the chain are skipped, so a root that issued itself, or two that
    // issued each other, can't make it endless.
    std::vector<Certificate> chain{*this};
    while (true) {
        const auto issuer = std::ranges::find_if(others, [&](const Certificate& other) {
            return std::ranges::count(chain, other) == 0 && isIssuedBy(chain.back(), other);
        });
        if (issuer == others.end())
            return chain;
        chain.push_back(*issuer);
    }
}

bool Certificate::isTrusted(
    std::span<const Certificate> others, std::span<const Certificate> trusted) const
{
    const Owned<X509_STORE, X509_STORE_free> store{X509_STORE_new()};
    // The list only borrows the certificates, and the context borrows the list. Since the context
    // is declared last, it is freed first.
    const Owned<STACK_OF(X509), freeList> list{sk_X509_new_null()};
    const Owned<X509_STORE_CTX, X509_STORE_CTX_free> context{X509_STORE_CTX_new()};
    if (!store || !list || !context)
        return false;
    for (const Certificate& certificate : trusted)
        X509_STORE_add_cert(store.get(), certificate.get());
    for (const Certificate& certificate : others)
        sk_X509_push(list.get(), certificate.get());
    if (!X509_STORE_CTX_init(context.get(), store.get(), get(), list.get()))
        return false;
    // The person may trust any certificate, not just an authority's own.
    X509_STORE_CTX_set_flags(context.get(), X509_V_FLAG_PARTIAL_CHAIN);
    X509_STORE_CTX_set_time(context.get(), 0, os::now());
    // 0 means no valid path and a negative number an error; both count as not trusted.
    return X509_verify_cert(context.get()) == 1;
}

bool Certificate::meets(HostCab specification, std::span<const Certificate> others) const
{
    // A list that is required but empty asks for nothing.
    const auto required = [&](std::int32_t flag, const char* key) {
        const HostCab list = hasFlag(specification, flag) ? cabinetAt(specification, key) : nullptr;
        return list && !list->entries.empty() ? list : nullptr;
    };
    if (const HostCab subjects = required(certificateSubjectRequired, "subject");
        subjects && std::ranges::count(certificatesIn(subjects), *this) == 0)
        return false;
    if (const HostCab list = required(certificateIssuerRequired, "issuer")) {
        const std::vector<Certificate> issuers = certificatesIn(list);
        const auto hasListedIssuer = [&](const Certificate& link) {
            return std::ranges::any_of(
                issuers, [&](const Certificate& issuer) { return isIssuedBy(link, issuer); });
        };
        // The listed issuer itself need not be among the others. If an intermediate among them
        // issued this certificate and a listed root issued the intermediate, the second link
        // passes. The certificate's own direct issuer counts as well.
        if (std::ranges::none_of(chain(others), hasListedIssuer))
            return false;
    }
    if (const HostCab policies = required(certificatePolicyRequired, "oid");
        policies && !hasPolicy(get(), textsIn(policies)))
        return false;
    // It is enough to match one of the listed names, but that one in all its parts.
    if (const HostCab names = required(certificateSubjectNameRequired, "subjectDN"); names
        && std::ranges::none_of(valuesIn<CabCabinet>(names),
            [&](const CabCabinet* parts) { return hasSubjectParts(get(), **parts); }))
        return false;
    // The first entry of the list, under "0", holds the demands. When nothing is required, textAt
    // gives an empty text, which hasKeyUsage accepts.
    return hasKeyUsage(get(), textAt(required(certificateKeyUsageRequired, "keyUsage"), "0"));
}

bool Certificate::isNamedBy(HostCab hint) const
{
    // The most exact hint comes first, and the first one present decides: a key identifier that
    // doesn't match isn't made good by a fitting name.
    if (const std::string_view identifier = binaryAt(hint, "SKI"); !identifier.empty())
        return identifier == viewOf(X509_get0_subject_key_id(get()));
    if (const auto* number = valueAt<std::int64_t>(hint, "SerialNumber")) {
        // Most numbers are too long for a cabinet. The signature's value tells the rest.
        std::int64_t own = 0;
        // ASN1_INTEGER_get_int64 fails for a number beyond 64 bits, and then the issuer's name
        // alone decides.
        return isSameName(textAt(hint, "IssuerName"), issuer())
            && (!ASN1_INTEGER_get_int64(&own, X509_get0_serialNumber(get())) || own == *number);
    }
    return isSameName(textAt(hint, "SubjectName"), subject());
}

bool operator==(const Certificate& a, const Certificate& b)
{
    // Compares contents, not pointers, so the same certificate read twice is equal. chain and
    // meets count on this.
    return X509_cmp(a.get(), b.get()) == 0;
}

std::vector<Certificate> certificatesIn(HostCab cabinet)
{
    std::vector<Certificate> certificates;
    for (const CabBinary* binary : valuesIn<CabBinary>(cabinet)) {
        // Bytes that are no certificate are passed over.
        if (auto certificate = Certificate::fromDER(binary->view()))
            certificates.push_back(*certificate);
    }
    return certificates;
}

std::string writeUTC(const std::tm& time)
{
    char text[64] = "";
    // The "Z" is plain text and nothing is converted, so the time must already be in UTC.
    std::strftime(text, sizeof text, "%FT%TZ", &time);
    return text;
}

// When the bytes can't be read, info is left as it was.
bool getCertificateInfo(const char* bytes, std::size_t length, HostCab info)
{
    const auto certificate = Certificate::fromDER({bytes, length});
    if (certificate)
        certificate->describe(info);
    return certificate.has_value();
}

// The caller owns the result and gives it back to releaseCertificate. Null for unreadable bytes.
HostCertificate newCertificate(const char* bytes, std::size_t length)
{
    const auto certificate = Certificate::fromDER({bytes, length});
    return certificate ? new HostCertificateRecord{*certificate} : nullptr;
}

void releaseCertificate(HostCertificate certificate)
{
    delete certificate;
}

void showCertificate(HostCertificate shown, ViewDoc)
{
    if (!shown)
        return;
    const Certificate& certificate = shown->certificate;
    ui::showNote("Certificate of " + certificate.subject() + "\nIssued by " + certificate.issuer()
        + "\nValid from " + utf8Text(X509_get0_notBefore(certificate.get())) + " to "
        + utf8Text(X509_get0_notAfter(certificate.get())));
}

// There is no directory of certificates to look in.
HostCab browseCertificates(ViewDoc)
{
    return nullptr;
}

HostCab searchCertificates(ViewDoc)
{
    return nullptr;
}

}
