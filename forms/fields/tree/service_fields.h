#pragma once

#include "pellumo/api/types.h"

// Forms and fields that the e-signature service made.

bool IsSivornFieldType(Atom type);
bool IsSivornField(CosObj dictionary);
bool IsSivornForm(CosDoc document); // false also when it can't be read
bool IsSivornFormView(ViewDoc view);
