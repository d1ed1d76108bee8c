#pragma once

#include "pellumo/api/types.h"

class CPDField;
class FormInWorkflow;

bool NeedsValue(CPDField& field); // a check box never does: off is an answer too
bool CountsAsMissing(CosObj value); // none, off, or the empty string

// With `check`, an empty required field is reported. The view may be null.
void CheckRequiredFieldsBeforeSubmit(ViewDoc view, PDDoc document, bool check);

// Shows the required fields, tells the person and raises FormDataError::requiredField, unless the
// state, which may be null, suppresses the check.
void ReportMissingRequiredField(FormInWorkflow* state);
// Once data has been written; the view may be null.
void EndRequiredFieldHighlight(ViewDoc view);
