#pragma once

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/xfa_form/field_adaptor.h"

// The buttons with which a form is returned.

// Where the button sends the form; `none` for what is no such button.
SubmitKind DetectSubmitTarget(
    const DocFormState& state, const FieldAdaptor& field, CAS::Text& target);
// Adds what the field says to the survey. False when further fields can't change that.
bool ExamineSubmitButton(DocFormState& state, const FieldAdaptor& field, bool force);
// Whether to go on looking for a required field that people can fill in.
bool NoteFillableField(DocFormState& state, const FieldAdaptor& field);

// The address that a script names behind "@@SUBMITURL", in double quotes.
bool FindSubmitMarker(const CAS::Text& script, CAS::Text& value);

CPDField* GetSubmitButtonField(const DocFormState& state, const SubmitButton& button);
XFANode ResolveXFASubmitButton(const DocFormState& state, const SubmitButton& button);

// As if the form's own button were pressed.
void SubmitFromMessageBar(DocFormState& state);
// In the bar above the document.
void ShowWorkflowNotice(DocFormState& state, const CAS::Text& text, const char* iconName = nullptr);
