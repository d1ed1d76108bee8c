#pragma once

#include "pellumo/api/table.h"

// HTTP requests.

enum class InetSession : std::uint32_t { none = 0xFFFFFFFF };

enum NetworkError : std::int32_t {
    networkAborted = -1,
    networkFailed = -2,
    networkUnauthorized = -3,
    networkTimeout = -5,
    networkNotFound = -6,
    networkProxy = -7,
    networkNoConnection = -8,
    networkInvalidAddress = -9,
    networkInsecure = -11,
};

struct InetSendOptions {
    std::uint64_t size = 24;
    std::uint64_t reserved = 0;
    std::uint32_t timeout = 120000; // milliseconds in which nothing moves
};
static_assert(sizeof(InetSendOptions) == 24 && offsetof(InetSendOptions, timeout) == 16);

// The value of a path of the form "EFSOpenData".
struct InetOpenData {
    std::uint64_t size = 40;
    const char* address = "";
    const char* method = nullptr; // "PUT", or null for the one that goes with the mode
    void* reserved[2] = {};
};
static_assert(sizeof(InetOpenData) == 40 && offsetof(InetOpenData, method) == 16);

using InetRedirectProc = bool (*)(const char* address, void* clientData);
// Strings are UTF-8. The two that come back are host memory; they stay null when there is no login.
using InetCredentialProc = void (*)(
    const char* server, const char* realm, char** user, char** password, void* clientData);
using InetProgressProc = void (*)(std::uint32_t sent, std::uint32_t total, void* clientData);
using InetReadProc = void (*)(HostFile request, char* buffer, std::uint32_t position,
    std::uint32_t asked, std::uint32_t read, std::int32_t error, void* clientData);

#define PELU_TABLE InetAxes
#include "pellumo/api/declare_table.h"
