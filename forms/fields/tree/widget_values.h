#pragma once

#include "pellumo/api/types.h"

// Some programs write what people fill in into the widget below a field, and leave the field as it
// was. It moves into the field, also where that has an older value, so that there is but one.
void TakeValueFromWidgets(CosObj field);
