#pragma once

#include "pellumo/api/inet_axes.h"

#include <optional>
#include <string>

inline constexpr const char* allMediaTypes[] = {"*/*", nullptr};

// The session for requests that have none of their own; InetSession::none while none is open.
InetSession GetFormsInternetSession();

// Looks for the table anew when it was missing at the start. False once the session is closed.
bool HasInternet();

// Once the host's internet table is ready.
void OpenFormsInternetSession();
// No request starts afterwards: the table counts as absent.
void CloseFormsInternetSession();

// Nothing when it can't be done, or comes to more than 513 bytes.
std::optional<std::string> MakeAddressAbsolute(const std::string& base, const std::string& address);
