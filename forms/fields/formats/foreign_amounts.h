#pragma once

#include "forms/util/strings/form_string.h"

class CPDField;

// Where a field has a decimal comma and room for three decimals, "1.250" is 1.25, as it stores that
// itself. So is "1,250" in one with a comma and fewer decimals, and "1.250" in one with a point.
// Somebody who has filled it in with a program that runs no scripts may mean 1250.

enum class ForeignAmount {
    none, // no such value, or the field's own
    fraction,
    whole,
    uncertain, // read as a fraction
};

// Tells by the page and by how the document's other amounts are written, as they were when it was
// first asked.
ForeignAmount ClassifyForeignAmount(CPDField& field, const FormString& value);

// Without its mark where it is whole. Every other value is its own answer.
FormString ReadForeignAmount(CPDField& field, const FormString& value);
FormString WithoutMarks(const FormString& amount); // "1250" for "1.250" and for "1,250"

// Both readings of such a value, for a message: "1,250 and not 1.250,000".
CAS::Text ListReadings(CPDField& field, const FormString& value);

// Before anything is drawn anew, by which the pages would tell less.
void NoteForeignAmounts(PDDoc document);
