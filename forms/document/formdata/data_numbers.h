#pragma once

#include "forms/util/strings/form_string.h"

class CPDField;

// Where a field shows a decimal comma, "12.500" in a data file may be a stored 12.5, or 12500 as a
// person has written it.

// What is given for the field, without groups of thousands. Three digits behind a point are a group
// unless the field shows that many decimals itself.
FormString ReadDataNumber(CPDField& field, const FormString& given);

// A stored 12.345 as "12.3450", so that it is read back.
FormString WriteDataNumber(CPDField& field, const FormString& stored);
