#pragma once

#include "pellumo/api/types.h"

#include <ctime>
#include <filesystem>
#include <memory>
#include <openssl/types.h>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace pellumo::security {

// An X.509 certificate. Copies share it.
class Certificate {
public:
    explicit Certificate(X509* adopted);
    // The first one of the bytes.
    static std::optional<Certificate> fromDER(std::string_view bytes);
    // One in DER, or any number in PEM; none when the file can't be read.
    static std::vector<Certificate> fromFile(const std::filesystem::path& file);

    X509* get() const { return certificate_.get(); }
    EVP_PKEY* publicKey() const; // null when it is of no known kind
    std::string toDER() const;
    // As RFC 2253 writes them.
    std::string subject() const;
    std::string issuer() const;
    std::string holder() const; // the common name, or else the whole subject
    // The last value of an attribute such as "CN", of the subject or the issuer; empty for none.
    std::string subjectPart(const char* attribute) const;
    std::string issuerPart(const char* attribute) const;
    std::string serialNumber() const; // in hexadecimal
    bool maySign() const; // as its key usage says
    void describe(HostCab info) const;

    // Itself, its issuer and so on, as far as they are among the others.
    std::vector<Certificate> chain(std::span<const Certificate> others) const;
    // Whether the others lead from it to a trusted one, all of them valid now.
    bool isTrusted(std::span<const Certificate> others, std::span<const Certificate> trusted) const;
    // Whether it meets all that a cabinet "certspec" requires. The others may be its issuers.
    bool meets(HostCab specification, std::span<const Certificate> others) const;
    // Whether it is the one that a signature names by key identifier, subject, or issuer and
    // number.
    bool isNamedBy(HostCab hint) const;

    friend bool operator==(const Certificate& a, const Certificate& b);

private:
    std::shared_ptr<X509> certificate_;
};

// The binary entries that are certificates.
std::vector<Certificate> certificatesIn(HostCab cabinet);
std::string writeUTC(const std::tm& time); // "2024-02-29T23:30:00Z"

}
