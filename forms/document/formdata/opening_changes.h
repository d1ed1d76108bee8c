#pragma once

#include "pellumo/api/types.h"

#include <string>

// What scripts change by themselves when a form opens. Who signs it may have seen it in another
// program, on paper or the last time, so he is asked whether he wants to sign that.

// Before the document's own scripts run. An XFA form is watched from when it has its data.
void WatchOpeningForm(PDDoc document);
void ForgetOpeningChanges(PDDoc document);
void ListenToSignersOfChanges();

// Asks somebody who is about to sign, with a line for each thing that he may not expect. Nothing is
// signed unless he agrees.
bool AgreesToSign(PDDoc document, const char* messageKey, const std::string& lines);
