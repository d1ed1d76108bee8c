#pragma once

#include "forms/workflow/doc_form_state.h"

// Distributed forms come back through a script, which works where a submit action would not.

// Whether all that the button submits is the whole PDF file.
bool SubmitsAsPDF(const DocFormState& state, const SubmitButton& button);
// Puts the script in the place of the button's submit actions and scripts. False when the script
// can't be had.
bool BuildEmailSubmitScript(
    DocFormState& state, const CAS::Text& returnAddress, const SubmitButton& button);
// Both for the submit buttons of the form. False also when it has none.
bool FormSubmitsAsPDF(DocFormState& state);
bool ReplaceSubmitActions(DocFormState& state, const CAS::Text& returnAddress);

// Takes encryption out of the submit buttons of an XFA form.
void RemoveSecureDeliveryScripts(DocFormState& state);
