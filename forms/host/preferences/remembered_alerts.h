#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// Alerts that a person may ask not to see again. What he asked for is kept under the key; without a
// key he isn't offered to. The owner may be null.

void ShowNoteWithDontShowAgain(
    void* owner, const CAS::Text& message, const char* key, std::int32_t icon, bool beep);
void ShowNoteWithDontShowAgainById(
    void* owner, std::int32_t messageId, const char* key, std::int32_t icon, bool beep);

// Whether the answer is yes. That is what is kept: after "no" the question comes again.
bool AskWithDontShowAgain(
    void* owner, const CAS::Text& message, const char* key, std::int32_t icon, bool beep);
bool AskWithDontShowAgainById(
    void* owner, std::int32_t messageId, const char* key, std::int32_t icon, bool beep);

// Null when the document is not on screen.
ViewDoc FindViewDocForDoc(PDDoc document);
