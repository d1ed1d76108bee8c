#pragma once

#include "forms/host/values/cab.h"

// Hands a letter to the host's mail service. False after an alert: the message with the reason in
// the place of "%1".
bool SendLetter(const CAS::Cab& letter, std::int32_t failureMessage);
