#pragma once

#include "pellumo/api/types.h"

struct FormsNotificationRecord;

// The listeners that run a field's Keystroke, Validate and Format scripts, and write what those say
// into the notification's record.

void OnFieldValidateChange(FormsNotificationRecord* record, void* clientData);
void OnFieldValueWillChange(FormsNotificationRecord* record, void* clientData);
void OnFieldWillGenerateDisplay(FormsNotificationRecord* record, void* clientData);

// A signature field's script runs only with `force`.
void RunFieldFormatEvent(FormsNotificationRecord& record, bool force);

// From now on signatures that change are formatted.
void OnDigSigLoaded(void* data, void* clientData);
