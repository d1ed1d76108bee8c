#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/ewh_priv.h"

#include <optional>
#include <string>

// Collects the answer to a request that the browser makes. The request ends with its client.
class AFEWHRequestClient {
public:
    AFEWHRequestClient() = default;
    AFEWHRequestClient(const AFEWHRequestClient&) = delete;
    ~AFEWHRequestClient();

    // Null when the browser makes none for that document.
    EWHRequest createRequest(HostFile documentFile, const char* address);
    bool hasRequest() const { return request_ != nullptr; }
    // Nothing while it runs; 0 is success.
    std::optional<std::int32_t> result() const { return result_; }

    std::int32_t statusCode() const { return statusCode_; }
    const CAS::Text& statusText() const { return statusText_; }
    CAS::Text responseText() const;

private:
    static void EWHStatusProc(std::int32_t code, const char* text, std::size_t count, std::intptr_t,
        std::intptr_t, void* client);
    static void EWHDataProc(const char* bytes, std::size_t count, std::uint32_t flag, void* client);
    static void EWHDoneProc(std::int32_t result, void* client, void* data);

    EWHRequest request_ = nullptr;
    std::optional<std::int32_t> result_;
    std::int32_t statusCode_ = 0;
    CAS::Text statusText_;
    std::string body_;
};
