#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/xfa_form/field_adaptor.h"

// The buttons with which a form is returned.

// Where the button sends the form; `none` for what is no such button.
SubmitKind DetectSubmitTarget(
    const DocFormState& state, const FieldAdaptor& field, CAS::Text& target);

// The address that a script names behind "@@SUBMITURL", in double quotes.
bool FindSubmitMarker(const CAS::Text& script, CAS::Text& value);

CPDField* GetSubmitButtonField(const DocFormState& state, const SubmitButton& button);
XFANode ResolveXFASubmitButton(const DocFormState& state, const SubmitButton& button);

// As if the form's own button were pressed.
void SubmitFromMessageBar(DocFormState& state);
