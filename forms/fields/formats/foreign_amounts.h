#pragma once

#include "forms/util/strings/form_string.h"

class CPDField;

// Where a field has a decimal comma and room for three decimals, "1.250" is 1.25, as it stores that
// itself. Somebody who has filled it in with a program that runs no scripts may mean 1250.

enum class ForeignAmount {
    none, // no such value, or the field's own
    fraction,
    whole,
    uncertain, // read as a fraction
};

// Tells by the page and by how the document's other amounts are written, as they were when it was
// first asked.
ForeignAmount ClassifyForeignAmount(CPDField& field, const FormString& value);

// Both readings of such a value, for a message: "1,250 and not 1.250,000".
CAS::Text ListReadings(CPDField& field, const FormString& value);

// Before anything is drawn anew, by which the pages would tell less.
void NoteForeignAmounts(PDDoc document);
