#pragma once

#include "forms/document/workflow/doc_form_state.h"

// Distributed forms come back through a script, which other viewers run as well.

// Whether the form comes back as a whole, and not just its data. False when it has no button for
// that.
bool FormSubmitsAsPDF(DocFormState& state);

// Has every submit button of the form send it to the address. False when it has none, or the script
// can't be had.
bool ReplaceSubmitActions(DocFormState& state, const CAS::Text& returnAddress);
