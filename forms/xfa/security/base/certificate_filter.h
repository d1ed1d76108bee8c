#pragma once

#include "forms/util/strings/string_keyed_map.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// What a form's "filter" element asks of certificates. Those that it lists are Base64 texts.

// 1 must be set, 0 must be clear, anything else doesn't matter. In the order of X.509:
// digitalSignature, nonRepudiation, keyEncipherment, dataEncipherment, keyAgreement, keyCertSign,
// crlSign, encipherOnly, decipherOnly.
using KeyUsageDemands = std::array<std::int32_t, 9>;

// Which certificates signers or recipients may use.
struct CertificateFilter {
    xqString handler;
    bool handlerRequired = false;
    std::vector<xqString> issuers;
    bool issuersRequired = false;
    std::vector<xqString> oids; // of policies
    bool oidsRequired = false;
    std::vector<StringKeyedMap> subjectDNs;
    bool subjectDNsRequired = false;
    KeyUsageDemands keyUsage{-1, -1, -1, -1, -1, -1, -1, -1, -1};
    bool keyUsageRequired = false;
};

struct XFASignatureFilter : CertificateFilter {
    double version = 0; // when none is given
    std::vector<xqString> encodings;
    bool encodingsRequired = false;
    std::int32_t addRevocationInfo = -1; // 1 required, 2 optional, 0 none
    std::vector<xqString> reasons;
    bool reasonsRequired = false;
    xqString certificateURL; // where a certificate can be had
    xqString urlType;
    bool urlRequired = false;
    std::vector<xqString> subjects; // the certificates that may sign
    bool subjectsRequired = false;
    // 1 to 3 for a signature that certifies, 0 for any other.
    std::optional<std::uint32_t> mdpPermissions;
    xqString timeStampURL;
    bool timeStampRequired = false;
    std::vector<xqString> digestMethods;
    bool digestMethodsRequired = false;
    xqString lockDocument;
    bool lockDocumentRequired = false;
    xqString appearanceFilter;
    bool appearanceFilterRequired = false;
};
using SignatureSeedValue = XFASignatureFilter;

struct EncryptionFilterInfo : CertificateFilter {
    std::vector<xqString> certificates; // of the recipients
    bool certificatesRequired = false;
    std::vector<xqString> encryptionMethods;
    bool encryptionMethodsRequired = false;
};
