#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <string>
#include <string_view>

// Whether a person switched on the change of behaviour of that number.
bool IsHotfixEnabled(const char* key);

// What a document says of itself: "Title", "Author" and so on. The value is a PDF text string; an
// empty one removes the entry.
void SetDocInfoValue(PDDoc document, const char* key, std::string_view value);
void SetDocInfoText(PDDoc document, const char* key, const CAS::Text& text);

// A folder of the user for files that nobody needs later, made when it is not there. Empty when it
// cannot be made.
std::string GetTemporaryItemsFolder();
