#pragma once

#include "forms/host/values/text.h"

class CPDField;

// What people type and paste, before the scripts of a plain field see it.

// A number without its groups, and a date, both in plain digits. A value that scripts write with
// the same text may be another one: "1.500" is 1.5.
void ReadTypedText(CPDField& field, CAS::Text& text);

// Whether the field shows whole numbers, and would round this one. Percentages may have decimals
// that the page doesn't show: a tax of 5.5%.
bool RoundsTypedNumber(CPDField& field, const CAS::Text& text);

// Whether a copied text has line ends or tabs inside: as blanks, these would make one number of
// several.
bool HoldsSeveralCells(const CAS::Text& text);
