#pragma once

#include "forms/util/strings/form_string.h"

class CPDField;

// What scripts get for a value of the field. Other programs, items and defaults store "1.234,50 €"
// where its built-in format shows a number: scripts calculate with the 1234.50 that people see.
// Every other text is its own answer.
FormString ValueForScripts(CPDField& field, const FormString& value);
