#pragma once

#include "pellumo/api/types.h"

class XFAFormModelImpl;

// Of several copies of a form that a program has joined in one file, the first has all data and
// scripts. The others are fields alone, whose totals stand still; that is told.
void TellOfJoinedXFACopies(PDDoc document, XFAFormModelImpl& form);
