#pragma once

#include "forms/util/strings/form_string.h"

// Names such as "Text1.12". The number is -1, and the name stays as it is, when there is none.
std::int32_t StripNumberSuffix(FormString& name, char separator);
void AppendNumberSuffix(FormString& name, std::int32_t number, char separator);
