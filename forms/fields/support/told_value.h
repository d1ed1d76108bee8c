#pragma once

#include "forms/host/values/text.h"

class CPDField;
class FormString;

// Also where several items of a list are chosen, which `getValueKey` leaves out: each on a line.
FormString GetWholeValue(CPDField& field);

// What messages say of a field's value: the items that were chosen, and not their codes, and no
// password.
CAS::Text GetToldValue(CPDField& field);
CAS::Text GetToldValue(CPDField& field, const FormString& value); // also a former one
