#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class xqAuthenticationHandlerBase;

// What is sent to an address, and what comes back.
struct ProtocolRequest {
    std::string headerText;
    std::string body;
};
struct ProtocolResponse {
    std::int32_t status = 0;
    std::string contentType;
    std::string body;
};

// Reaches the addresses of one scheme. What a protocol can't do raises
// EngineError::notSupportedByProtocol.
class xqProtocol {
public:
    virtual ~xqProtocol() = default;

    virtual const char* getName() const { return ""; } // empty: for every scheme without its own
    virtual const char* getSeparator() const { return "://"; }
    virtual bool exists(const xqString& url);
    // The name of a local file with the content. Whoever asked removes it, unless it is the very
    // file that the address names.
    virtual xqString getLocalCopy(const xqString& url);
    virtual std::string readData(const xqString& url);
    virtual std::string transferData(const xqString& url, const xqString& request);
    virtual void putFile(const xqString& localName, const xqString& url);
    virtual void postData(std::string_view data, const xqString& url);
    virtual ProtocolResponse getResponse(const ProtocolRequest& request, const xqString& url);
    // Where credentials come from; null when the protocol asks for none.
    virtual xqAuthenticationHandlerBase* getAuthenticationHandler() { return nullptr; }
    virtual bool isCanonical(const xqString&) { return false; }
    virtual xqString mapPath(const xqString& path) { return path; }
    virtual xqString mapName(const xqString& name) { return name; }
    virtual std::uint32_t checkAccess(const xqString& url, std::uint32_t mode, std::uint32_t flags)
        = 0;
};

// Takes the place of a protocol of the same name. At most 16; one more raises
// EngineError::requestFailed.
void RegisterProtocol(std::unique_ptr<xqProtocol> protocol);
// By the start of an address or by its scheme alone, or else the one for all; null when there is
// none. The last letter of the scheme of an address doesn't count: "https:" finds "http".
xqProtocol* LookupProtocol(const xqString& url);
// Only one that has the scheme's very name.
xqProtocol* LookupNamedProtocol(const xqString& scheme);
