#pragma once

#include "pellumo/api/cryptography.h"
#include "pellumo/api/table.h"

// What signing needs to know of a document and its forms.

enum class SignatureOutcome : std::int32_t {
    failedWithMessage = -2, // in the record's text
    failed = -1,
    declined = 0,
    done = 1,
};

struct SignatureHandlerInfo {
    std::uint64_t size = sizeof(SignatureHandlerInfo);
    PDDoc document = nullptr;
    Atom requiredHandler = Atom::none;
    ScriptObject handlerArgument = nullptr;
    ScriptObject signatureInfo = nullptr;
    DigestCode digestCode = DigestCode::sha1;
    std::uint32_t one = 1;
    HostCab seedValues = nullptr;
    std::uint64_t reserved[4] = {};
    std::uint32_t flags = 0;
    std::uint64_t reserved2 = 0;
    // The host fills these. The chain stands under "0", "1" and so on, the signer first.
    HostCab certificates = nullptr;
    HostCab signatureProperties = nullptr;
    HostCab buildProperties = nullptr;
    HostText errorMessage = nullptr;
};
static_assert(sizeof(SignatureHandlerInfo) == 136
    && offsetof(SignatureHandlerInfo, handlerArgument) == 24
    && offsetof(SignatureHandlerInfo, seedValues) == 48
    && offsetof(SignatureHandlerInfo, flags) == 88
    && offsetof(SignatureHandlerInfo, certificates) == 104);

struct SignRequest {
    std::uint64_t size = sizeof(SignRequest);
    const char* data = nullptr;
    std::uint32_t length = 0;
    char* signature = nullptr; // from the host, for the caller to free
    std::uint32_t signatureLength = 0;
    HostText errorMessage = nullptr;
};
static_assert(sizeof(SignRequest) == 48 && offsetof(SignRequest, signature) == 24);

struct VerifyRequest {
    std::uint64_t size = sizeof(VerifyRequest);
    PDDoc document = nullptr;
    Atom requiredHandler = Atom::none;
    ScriptObject handlerArgument = nullptr;
    ScriptObject signatureInfo = nullptr; // gets a cabinet as its private data "signatureInfo"
    DigestCode digestCode = DigestCode::sha1;
    std::uint32_t one = 1;
    std::uint64_t reserved[2] = {};
    std::uint32_t flags = 0;
    std::uint64_t reserved2 = 0;
    // In any order: certificates as binary values, and cabinets with "SKI", "SubjectName",
    // "IssuerName" and "SerialNumber", "CRL" or "TimeStampToken".
    HostCab certificates = nullptr;
    const char* data = nullptr;
    std::uint32_t length = 0;
    const char* signature = nullptr;
    std::uint32_t signatureLength = 0;
    HostText errorMessage = nullptr;
    // Asked once the value was found good; 0 makes the signature invalid.
    std::uint32_t (*checkReferences)(void* checkData) = nullptr;
    void* checkData = nullptr;
};
static_assert(sizeof(VerifyRequest) == 144 && offsetof(VerifyRequest, flags) == 64
    && offsetof(VerifyRequest, certificates) == 80 && offsetof(VerifyRequest, signature) == 104
    && offsetof(VerifyRequest, checkReferences) == 128);

struct HostImageRecord;

// What the bar above a document shows of its signatures. Anything may be null.
struct SignatureBarHandlers {
    HostImageRecord* icon = nullptr;
    HostText text = nullptr;
    void (*execute)(void* clientData) = nullptr; // of the button that shows them
    bool (*visible)(void* clientData) = nullptr;
    bool (*marked)(void* clientData) = nullptr;
};

#define PELU_TABLE DigSigPrivHFT
#include "pellumo/api/declare_table.h"
