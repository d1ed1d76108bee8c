#pragma once

#include "pellumo/api/inet_axes.h"

// The session for requests that have none of their own; InetSession::none while none is open.
InetSession GetFormsInternetSession();

// Once the host's internet table is ready.
void OpenFormsInternetSession();
// No request starts afterwards: the table counts as absent.
void CloseFormsInternetSession();
