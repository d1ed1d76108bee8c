#pragma once

#include "forms/engine/base/io/protocol.h"

// Texts and bytes as the bodies of HTTP requests. What the protocol raises passes through.

// Posts the text, and gives the reply as one. Header lines that belong to the transport are
// dropped.
xqString SendTextRequest(xqProtocol& protocol, const xqString& url, const xqString& extraHeaders,
    const xqString& body, const xqString& contentType, const xqString& charset);

// Every line ends with CR LF.
std::string NormalizeLineEnds(std::string_view text);
// Both take UTF-8 where no character set is named, or one that isn't known.
std::string EncodeBody(const xqString& text, const xqString& charset);
xqString DecodeReply(std::string_view bytes, std::string_view contentType);
// "+" is a blank. An escape that is cut off ends the text; one without hexadecimal digits stays.
xqString PercentDecode(std::string_view text);

// A request that is put together piece by piece. Its header lines go out as they are.
class HttpMessage {
public:
    enum class Kind { none, text, bytes, binary };

    void reset(Kind kind);
    // The first content type and the first character set count.
    void appendBody(std::string_view bytes, const xqString& contentType, const xqString& charset);
    const std::string& appendHeader(std::string_view line);
    // Through the protocol of the address; EngineError::notSupportedByProtocol without one. The
    // body is gone afterwards.
    void send(const xqString& url);
    const ProtocolResponse& getResponse() const { return response_; }

private:
    Kind kind_ = Kind::none;
    xqString contentType_;
    xqString charset_;
    std::string headers_;
    std::string body_; // of a text: UTF-8
    ProtocolResponse response_;
};
