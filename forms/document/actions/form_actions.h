#pragma once

#include "pellumo/api/types.h"

#include <string>

struct SaveParams;

// Submitting, resetting and importing form data, as the rest of the plug-in sees it.

// The host's commands "Submit" and "DocHasFormInfo"
void RegisterFormCommands();
void UnregisterFormCommands();

// All else by which the host reaches actions and answers. False ends the plug-in's start.
bool RegisterFormActionHandlers();
void TerminateFormActionHandlers();

// What submission hears of documents.
void WF_FormDidOpen(ViewDoc view); // imports the data that waited for this form
void TrackDocumentFileSize(PDDoc document, const SaveParams& params); // before a save
void ForgetExpectedFormsOfViewDoc(ViewDoc view); // which closes
void SetClosingDocument(PDDoc document); // nothing is imported into it any more
