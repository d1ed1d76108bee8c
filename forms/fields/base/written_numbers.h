#pragma once

#include "forms/util/strings/form_string.h"

class CPDField;

// Where a field shows a decimal comma, "12.500" may be 12.5, or 12500 as a person has written it:
// into a data file, or into the field itself in a viewer that runs no scripts.

// What is written for the field, without groups of thousands. Three digits behind a point are a
// group unless the field shows that many decimals itself, and nothing tells that its value was
// written by hand.
FormString ReadWrittenNumber(CPDField& field, const FormString& written);
// The same where it is known that no calculation has written it.
FormString ReadNumberByHand(CPDField& field, const FormString& written);

// A number as the field stores it: 12.345 as "12.3450", so that it is read back.
FormString MarkDecimals(CPDField& field, const FormString& number);
FormString RemoveDecimalsMark(CPDField& field, const FormString& number);
