/*
 * Describes how web capture and a content handler talk to each other while one transfer is
 * converted. The handler's convert routine gets the callbacks together with a context and a
 * client, which the callbacks take as their first two arguments. Through them it tells of its
 * progress with a CaptureStatus and of the end with a CaptureCompletion. These records start with
 * their own size, and the assertions hold their members in place, so none can be moved or resized
 * alone.
 */
#pragma once

#include "pellumo/api/table.h"

// Web capture: it fetches addresses, and has content handlers convert what comes back.

PELU_HANDLE(CaptureTransaction);
PELU_HANDLE(CaptureStream);
PELU_HANDLE(CaptureConversion);
PELU_HANDLE(CaptureIdleCall);

enum class ConversionState : std::uint8_t {
    CONVSTATE_STARTED = 0,
    CONVSTATE_RECEIVING = 1,
    CONVSTATE_RECEIVED = 2,
    CONVSTATE_DONE = 3,
    CONVSTATE_ABORTED = 4,
    CONVSTATE_FAILED = 5,
};

inline constexpr std::int32_t errConversionNotStarted = 0x3000001;
inline constexpr std::int32_t errConversionFailed = 0x5000001;

// What a content handler tells of one transfer.
struct CaptureStatus {
    // Bits that are joined in `fields` to say which members count: 9 stands for bytesRead and
    // state.
    enum Field : std::uint16_t {
        hasBytesRead = 1,
        hasBytesExpected = 2,
        hasTransferKind = 4,
        hasState = 8,
        hasError = 32,
        hasAddress = 64,
    };
    static constexpr std::uint8_t followUp = 2;

    std::uint64_t size = 56;
    std::uint32_t id = 0;
    // A fresh record tells of its state alone, CONVSTATE_STARTED. Whoever fills in another member
    // adds its bit here.
    std::uint16_t fields = hasState;
    std::uint32_t bytesRead = 0;
    std::uint32_t bytesExpected = 0;
    const char* address = nullptr;
    ConversionState state{};
    std::uint8_t transferKind = 0;
    std::uint64_t reserved = 0;
    std::int32_t error = 0;
};
static_assert(sizeof(CaptureStatus) == 56 && offsetof(CaptureStatus, bytesRead) == 16
    && offsetof(CaptureStatus, address) == 24 && offsetof(CaptureStatus, transferKind) == 33
    && offsetof(CaptureStatus, error) == 48);

struct CaptureCompletion {
    enum Result : std::uint32_t { aborted = 4, failed = 16, openedDocument = 32, finished = 64 };

    std::uint64_t size = 80;
    // Success unless it is changed, so whoever reports a failure has to set this as well as the
    // error.
    Result result = finished;
    std::int32_t error = 0;
    std::uint64_t reserved[8] = {};
};
static_assert(sizeof(CaptureCompletion) == 80 && offsetof(CaptureCompletion, error) == 12);

// Each routine takes the service itself first, as in service->routines->cancel(service, call).
struct CaptureIdleService {
    struct Routines {
        void (*retain)(CaptureIdleService*);
        void (*release)(CaptureIdleService*);
        // The routine runs in every idle cycle until it is cancelled.
        CaptureIdleCall (*schedule)(
            CaptureIdleService*, void (*routine)(void*), void* clientData, std::int32_t reserved);
        void (*cancel)(CaptureIdleService*, CaptureIdleCall);
    };
    const Routines* routines;
};

struct CaptureCallbacks {
    std::uint64_t size = sizeof(CaptureCallbacks);
    void (*complete)(void* context, void* client, const CaptureCompletion*) = nullptr;
    // Keeps the later members in place: 8 bytes of size, 8 of complete and 8 times 8 here put
    // progress at 80.
    void* reserved[8] = {};
    void (*progress)(void* context, void* client, const CaptureStatus*) = nullptr;
    void* reserved2[2] = {};
    // Null: the context is the document.
    PDDoc (*getRequestingDoc)(void* context, void* client) = nullptr;
    void* reserved3[4] = {};
    CaptureIdleService* idleService = nullptr;
};
static_assert(offsetof(CaptureCallbacks, progress) == 80
    && offsetof(CaptureCallbacks, getRequestingDoc) == 104
    && offsetof(CaptureCallbacks, idleService) == 144);

// Answers the handler's own record, which the other two routines get; null with an error.
using CaptureConvertProc = void* (*)(CaptureTransaction transaction, CaptureConversion conversion,
    void* context, const CaptureCallbacks* callbacks, void* client, std::uint32_t* id,
    std::uint32_t reserved, std::int32_t* error);
using CaptureStopProc = void (*)(void* record);
using CaptureReadProc = void (*)(char* buffer, std::uint32_t read, bool failed, void* clientData);
using CaptureDoneProc = void (*)(CaptureTransaction transaction, bool failed, void* clientData);

#define PELU_TABLE PeluSpider
#include "pellumo/api/declare_table.h"
