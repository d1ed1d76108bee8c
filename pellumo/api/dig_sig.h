#pragma once

#include "pellumo/api/table.h"

// Signature fields and their state.

struct SignatureEvent {
    enum Number : std::int32_t {
        willSign = 2,
        didSign = 3,
        failedToSign = 4,
        signingStarted = 5, // once all is in the file that will be signed
        signingEnded = 6,
        didClear = 9,
    };
    std::int32_t number = 0;
    PDDoc document = nullptr;
    PDAnnot annotation = nullptr; // the widget of the signature; null when no field is signed
};

enum class SignatureFieldState : std::int32_t {
    unverified = -1,
    // 0 to 4 tell what was found.
};

// A signature's wish for a reference, which says what it covers. Handles stand at odd places.
#pragma pack(push, 4)
struct SigReferenceRequest {
    std::uint64_t size = sizeof(SigReferenceRequest);
    CosDoc document = nullptr;
    CosObj catalog = nullptr;
    CosObj signature = nullptr;
    Atom method = Atom::none;
    CosObj lock = nullptr; // the dictionary that names the fields
    std::uint16_t reserved = 0;
};
#pragma pack(pop)
static_assert(sizeof(SigReferenceRequest) == 48 && offsetof(SigReferenceRequest, method) == 32
    && offsetof(SigReferenceRequest, lock) == 36);

struct SigReferenceReply {
    std::uint64_t reserved = 0;
    std::int32_t code = 0;
    HostText message = nullptr; // may get the reason of a refusal
};
static_assert(sizeof(SigReferenceReply) == 24 && offsetof(SigReferenceReply, message) == 16);

#define PELU_TABLE DigSigHFT
#include "pellumo/api/declare_table.h"
