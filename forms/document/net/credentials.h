#pragma once

#include "forms/engine/base/io/authentication_handler.h"

// Asks the person, and keeps what has worked for an address until the plug-in unloads. It then
// serves every document that he lets reach that address.
class piSOAPAuthenticationHandler final : public xqAuthenticationHandlerBase {
public:
    bool getCredentials(const xqString& endpoint, const xqString& connection,
        const xqString& operation, xqString& userName, xqString& password) override;
    void complete() override;
};

// False for an empty endpoint, and for one that has some.
bool StoreConnectionCredentials(
    const xqString& endpoint, const xqString& userName, const xqString& password);
bool FindConnectionCredentials(const xqString& endpoint, xqString& userName, xqString& password);
void DeleteServiceCredentials();
