#pragma once

#include "forms/document/workflow/support/server_credentials.h"

#include <string>

struct AuthenticationWishes {
    bool getRMTToken = false;
    bool useTesso = false;
    bool validateEmail = false;
};

// Sees to it that the server of the address lets the person in, who may be asked for his login. The
// credentials follow what the server says of them. 200 when he is in, 400 for an address that can't
// be used, or the server's status.
std::int32_t Authenticate(const std::string& url, ServerCredentials& credentials,
    const AuthenticationWishes& wishes = {});
