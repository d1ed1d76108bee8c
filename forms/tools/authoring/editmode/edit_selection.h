#pragma once

#include "pellumo/api/types.h"

#include <vector>

class CPDField;

// The widgets that are selected in form-edit mode. Empty for a null view, and when anything else is
// selected with them.
std::vector<PDAnnot> GetFormEditSelection(ViewDoc view);

// Whether a widget of the field, or of one below it, is selected.
bool IsFieldSelectedInEditMode(ViewDoc view, const CPDField& field);
