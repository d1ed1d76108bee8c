#pragma once

#include "forms/document/workflow/support/server_credentials.h"

// Has the share of an "smb://" address mounted, with the login that was good for it last unless
// another is given. 200 when it is there, 401 when the server refuses the login, 404 otherwise.
std::int32_t MountShare(const std::string& url, const ServerCredentials* credentials = nullptr);
