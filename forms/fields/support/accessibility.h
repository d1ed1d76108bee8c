#pragma once

#include "forms/host/values/text.h"

class CPDField;
class FormString;

// Tells assistive technology of the value that a field has while it is edited. Nothing happens on a
// host without it.
void ReportFieldValueToAccessibility(CPDField* field, const FormString& value);
// The same for what is being typed, which stays a secret in a password field.
void ReportTypedTextToAccessibility(CPDField* field, const CAS::Text& text);

// A row of asterisks for what stands in a password field, or else the text itself.
CAS::Text HidePassword(CPDField& field, CAS::Text text);
