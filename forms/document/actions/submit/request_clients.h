#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/ewh_priv.h"

#include <optional>
#include <string>

// Gets the answer to a request that the browser makes. The request ends with its client.
class AFEWHRequestClient {
public:
    AFEWHRequestClient() = default;
    AFEWHRequestClient(const AFEWHRequestClient&) = delete;
    virtual ~AFEWHRequestClient();

    // Null when the browser makes none for that document.
    EWHRequest createRequest(HostFile documentFile, const char* address);
    bool hasRequest() const { return request_ != nullptr; }
    // Nothing while it runs; 0 is success.
    std::optional<std::int32_t> result() const { return result_; }

private:
    virtual void onStatus(std::int32_t code, std::string_view text) = 0;
    virtual void onData(std::string_view bytes, std::uint32_t flag) = 0;
    virtual void onDone(std::int32_t result, void* data) = 0;

    static void EWHStatusProc(std::int32_t code, const char* text, std::size_t count, std::intptr_t,
        std::intptr_t, void* client);
    static void EWHDataProc(const char* bytes, std::size_t count, std::uint32_t flag, void* client);
    static void EWHDoneProc(std::int32_t result, void* client, void* data);

    EWHRequest request_ = nullptr;
    std::optional<std::int32_t> result_;
};

// Collects the answer.
class SubmitEWHRequestClient : public AFEWHRequestClient {
public:
    std::int32_t statusCode() const { return statusCode_; }
    const CAS::Text& statusText() const { return statusText_; }
    CAS::Text responseText() const;

private:
    void onStatus(std::int32_t code, std::string_view text) override;
    void onData(std::string_view bytes, std::uint32_t flag) override;
    void onDone(std::int32_t, void*) override { }

    std::int32_t statusCode_ = 0;
    CAS::Text statusText_;
    std::string body_;
};
