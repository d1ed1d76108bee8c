#pragma once

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/xml/document.h"

#include <optional>

inline constexpr char soapEnvelopeNamespace[] = "http://schemas.xmlsoap.org/soap/envelope/";

// The Header or the Body of a message, which must outlive it. It may stand for none.
struct xqSOAPNode {
    xqElement element;

    explicit operator bool() const { return static_cast<bool>(element); }
    // The first element that isn't SOAP's own, or a Fault. False when there is none.
    bool writeContent(xqStreamFile& stream) const;
};

struct xqSOAPFault {
    xqElement element;

    explicit operator bool() const { return static_cast<bool>(element); }
    // Empty when missing.
    xqString getFaultCode() const;
    xqString getFaultString() const;
};

// A message of SOAP 1.1. Its parts are known by their local names alone.
class xqSOAPModel {
public:
    static std::optional<xqSOAPModel> load(xqStreamFile& stream); // nothing for what is no XML
    // A message with these texts. Of each text, which may be null, the first element counts: the
    // section itself, or its content. One that is no XML ends the message. There always is a Body.
    static xqSOAPModel build(xqStreamFile* header, xqStreamFile* body);
    void save(xqStreamFile& stream) const;

    const xqSOAPNode& getHeader() const { return header_; }
    const xqSOAPNode& getBody() const { return body_; }
    const xqSOAPFault& getFault() const { return fault_; }

    // The answer; nothing for one that is no message with a Body. What the protocol raises passes
    // through, unless a Fault came with it. The error text, which may be null, gets the protocol's
    // words then, and without an answer what came instead.
    std::optional<xqSOAPModel> post(
        const xqString& url, const xqString& action, xqString* errorText = nullptr) const;

private:
    explicit xqSOAPModel(xqDocument document);

    xqDocument document_;
    xqSOAPNode header_, body_;
    xqSOAPFault fault_;
};
