#pragma once

#include "pellumo/api/types.h"

class DocFormState;

// With `check`, an empty required field is reported. The view may be null.
void CheckRequiredFieldsBeforeSubmit(ViewDoc view, PDDoc document, bool check);

// Shows the required fields, tells the person and raises FormDataError::requiredField, unless the
// state, which may be null, suppresses the check.
void ReportMissingRequiredField(DocFormState* state);
