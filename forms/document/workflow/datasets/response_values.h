#pragma once

#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// Gives a field a value as GetDataText writes it: of a list box several, with commas between them.
// The field's own rules count: a value that it can't take leaves it as it is, and the person is
// told why. False for that and for fields that nobody may change; true when there is no such field.
// Numbers and dates are read as the form of `reader` writes them, or else as the field's own does.
bool SetFieldValueFromText(
    PDDoc document, const CAS::Text& name, const CAS::Text& value, const FieldAdaptor& reader = {});
