#pragma once

#include "forms/document/workflow/above/tools.h"

// What becomes of a form that can't be saved with its data. True when the person wants the blank
// copy saved, or sent.
bool RunSaveBlankCopyWarning(DocFormState& state);
bool RunEmailBlankCopyWarning(DocFormState& state);
