#pragma once

#include "pellumo/api/types.h"

#include <string>

struct SaveParams;

// Submitting, resetting and importing form data.

void RegisterSubmitCommand();
void UnregisterSubmitCommand();
bool RegisterDataFormatHandlers(); // false ends the plug-in's start
void UnregisterDataFormatHandlers();

// What submission hears of documents.
void WF_FormDidOpen(ViewDoc view); // imports the data that waited for this form
void TrackDocumentFileSize(PDDoc document, const SaveParams& params); // before a save
void ForgetExpectedFormsOfViewDoc(ViewDoc view); // which closes
void SetClosingDocument(PDDoc document); // nothing is imported into it any more

// The address that the document was opened from; empty when there is none.
std::string GetDocURL(PDDoc document);
