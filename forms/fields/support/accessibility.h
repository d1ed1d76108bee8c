#pragma once

#include "forms/host/values/text.h"

#include <cstdint>

class CPDField;
class FormString;

// Tells assistive technology of the value that a field has while it is edited. Nothing happens on a
// host without it.
void ReportFieldValueToAccessibility(CPDField* field, const FormString& value);
// The same for what is being typed, which stays a secret in a password field.
void ReportTypedTextToAccessibility(CPDField* field, const CAS::Text& text);

// Lets assistive technology ask what is selected in the text that is being edited, or where the
// caret stands, until that text is left. In characters.
void ReportTextSelectionToAccessibility(std::uint32_t start, std::uint32_t end);
void ReportTextLeftToAccessibility();

// A row of asterisks for what stands in a password field, or else the text itself.
CAS::Text HidePassword(CPDField& field, CAS::Text text);
