#pragma once

#include "pellumo/api/types.h"

#include <string>

// Submitting, resetting and importing form data.

void RegisterSubmitCommand();
void UnregisterSubmitCommand();
bool RegisterDataFormatHandlers(); // false ends the plug-in's start
void UnregisterDataFormatHandlers();

// Menu items
void ImportFormDataCommand(void* clientData);
bool ImportFormDataEnabled(void* clientData);
bool ImportFormDataVisible(void* clientData);
void ExportFormDataCommand(void* clientData);
bool ExportFormDataEnabled(void* clientData);

// The address that the document was opened from; empty when there is none.
std::string GetDocURL(PDDoc document);
