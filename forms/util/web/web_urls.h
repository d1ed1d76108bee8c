#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// The host opens URLs for the plug-in, and asks the user where that is called for.

// True also without a document, when nothing is opened. With `phoneHomeCheck` the host checks first
// whether the document may call home.
bool OpenWebURL(PDDoc document, const CAS::Text& url, bool phoneHomeCheck);
// Both, or only the first when they are the same or there is no second.
bool OpenWebURLs(
    PDDoc document, const CAS::Text& first, const CAS::Text& second, bool phoneHomeCheck);

// Mode 0 or 1; false for any other. An empty URL needs no transfer. Without a destination the
// answer goes to the document.
bool TransferURL(PDDoc document, const CAS::Text& url, int mode, std::intptr_t value,
    const CAS::Text& destination);
