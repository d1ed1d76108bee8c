#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <optional>

// What the tracker gets besides texts.

// Seconds since the host's zero date.
std::int32_t TimeRecToSeconds(const HostTimeRec& time);
FormString FormatTimeRec(const HostTimeRec& time); // as people read it

// Addresses that only the viewer's tracker and plug-ins open.

// Does something with the workflow: see forms_command.cpp.
FormString MakeActionAddress(const char* action, const CAS::Text& workflowId);
// Shows it in that feed.
FormString MakeItemAddress(const char* feed, const CAS::Text& workflowId, const char* options = "");
