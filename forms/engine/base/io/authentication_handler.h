#pragma once

#include "forms/engine/base/exceptions.h"

// Where a call of a web service gets its user name and password, and tells how it went.
class xqAuthenticationHandlerBase {
public:
    enum class TransportKind { none, basic, digest, clientCertificate };
    enum class TokenKind { none, plain, hashed }; // of the UsernameToken that is asked for
    enum class Status { unknown, succeeded, fault };

    // The call that is under way.
    struct Call {
        xqString userName, password; // both empty when none were given
        TransportKind transportKind = TransportKind::none;
        TokenKind tokenKind = TokenKind::none;
        xqString endpoint, operation, connectionName;
        Status status = Status::unknown;
        xqString faultString, faultCode;
    } call;

    virtual ~xqAuthenticationHandlerBase() = default;

    void reset() { call = {}; }
    Status getStatus() const { return call.status; }
    TokenKind getTokenKind() const { return call.tokenKind; }

    // False when the call is to go without them.
    virtual bool getCredentials(const xqString& /* endpoint */, const xqString& /* connection */,
        const xqString& /* operation */, xqString& /* userName */, xqString& /* password */)
    {
        return true;
    }
    // These two after the answer to a call with a token.
    virtual void reportFault(const xqExFull&) { }
    virtual void complete() { }
};
