#pragma once

#include "forms/document/net/credentials.h"
#include "forms/engine/base/io/protocol.h"
#include "pellumo/api/inet_axes.h"

// Reaches addresses through the host, once the person has allowed their origin for the document: a
// refusal raises XFAError::untrustedAddress. A redirection that he refuses ends the request.
class piProtocol final : public xqProtocol {
public:
    // Without one, it acts for the document whose script is running.
    class ActingFor {
    public:
        ActingFor(piProtocol& protocol, PDDoc document)
            : protocol_(protocol)
            , before_(std::exchange(protocol.document_, document))
        {
        }
        ~ActingFor() { protocol_.document_ = before_; }
        ActingFor(const ActingFor&) = delete;

    private:
        piProtocol& protocol_;
        PDDoc before_;
    };

    // What can't be fetched raises EngineError::cannotReadFile, and what can't be sent
    // cannotWriteFile. From 300 on a status counts as that, but for readData, which gives the text
    // of an error page.
    xqString getLocalCopy(const xqString& url) override;
    std::string readData(const xqString& url) override { return request(url, nullptr).body; }
    ProtocolResponse fetch(const xqString& url);
    void putFile(const xqString& localName, const xqString& url) override; // as a POST
    void postData(std::string_view data, const xqString& url) override; // as a PUT
    // Such a status raises EngineError::serverUnreachable, and requestFailed behind it has the
    // bytes of the answer.
    ProtocolResponse getResponse(const ProtocolRequest& request, const xqString& url) override;
    xqAuthenticationHandlerBase* getAuthenticationHandler() override { return &handler_; }

    // A file is read only for a batch or the console, and each needs the person's leave.
    enum Purpose : std::uint32_t { toReach = 0, toReadReference = 2 };
    std::uint32_t checkAccess(
        const xqString& url, std::uint32_t purpose, std::uint32_t raises) override;

private:
    PDDoc getDocument() const;
    bool askHostAccess(const xqString& url, std::uint32_t purpose) const;
    InetSession openSession();
    ProtocolResponse request(
        const xqString& url, const ProtocolRequest* request, bool puts = false);

    piSOAPAuthenticationHandler handler_;
    PDDoc document_ = nullptr;
    InetSession session_ = InetSession::none;
};

// The protocol that serves every scheme without a protocol of its own. Made on first use.
piProtocol& GetHostProtocol();

bool IsWebAddress(const xqString& url); // begins with "http://" or "https://"
