#pragma once

#include "pellumo/api/types.h"

#include <vector>

class CPDField;
class FormInWorkflow;

bool NeedsValue(CPDField& field); // a check box never does: off is an answer too
bool CountsAsMissing(CosObj value); // none, off, or the empty string

// With `check`, an empty required field is reported. The view may be null.
void CheckRequiredFieldsBeforeSubmit(ViewDoc view, PDDoc document, bool check);

// Shows the required fields, tells the person which of these comes first, leads him there and
// raises FormDataError::requiredField. Nothing for no field. The state may be null.
void ReportMissingRequiredFields(FormInWorkflow* state, const std::vector<CPDField*>& missing);
// Once data has been written; the view may be null.
void EndRequiredFieldHighlight(ViewDoc view);
