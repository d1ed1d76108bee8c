#pragma once

#include <cstdint>

// The numbers and names by which both tables of the security services know their algorithms.

enum class DigestCode : std::uint32_t { md5 = 1, sha1, sha256, sha384, sha512, ripemd160 };

// Null for other numbers.
constexpr const char* digestName(DigestCode code)
{
    constexpr const char* names[] = {"MD5", "SHA1", "SHA256", "SHA384", "SHA512", "RIPEMD160"};
    const std::uint32_t index = static_cast<std::uint32_t>(code) - 1;
    return index < 6 ? names[index] : nullptr;
}

enum class CipherIndex : std::uint32_t { aes256, aes192, aes128, tripleDES, none };
// By their index.
inline constexpr const char* cipherNames[]
    = {"AES256-CBC", "AES192-CBC", "AES128-CBC", "TRIPLEDES-CBC"};

enum class KeyTransportIndex : std::uint32_t { rsa15, rsaOAEP, none };

// The "flags" of the cabinet "certspec": which of its lists a certificate must meet.
enum : std::int32_t {
    certificateSubjectRequired = 1,
    certificateIssuerRequired = 2,
    certificatePolicyRequired = 4,
    certificateSubjectNameRequired = 8,
    certificateKeyUsageRequired = 32,
    certificateURLRequired = 64,
};

// The "flags" of the seed values.
enum : std::int32_t {
    seedHandlerRequired = 1,
    seedSubFilterRequired = 2,
    seedVersionRequired = 4,
    seedReasonsRequired = 8,
    seedDigestMethodRequired = 64,
};

enum class SignatureStatus : std::int32_t {
    noSignature = -1,
    blank = 0, // it has no value
    unknown = 1, // nothing could be checked
    invalid = 2,
    valid = 3, // the data is what was signed, by whomever
    trusted = 4, // and the signer's certificate is trusted
};
