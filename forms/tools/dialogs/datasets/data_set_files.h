#pragma once

#include "forms/host/files/path.h"

// For the caller to close. Null, after an alert, when the file can't be opened.
PDDoc OpenDataSet(const CAS::Path& path);

// Asks, unless there is no such file yet. One with answers is never replaced: the user-interface
// string of the key `refusal` says what to do instead.
bool MayBeReplaced(const CAS::Path& path, const char* refusal);

// A user-interface string, with the text in the place of a placeholder such as "%s".
void ShowAlertAboutFile(
    ViewDoc owner, std::int32_t stringId, const char* placeholder, const CAS::Text& file);
