#pragma once

#include "forms/util/strings/form_string.h"

#include <initializer_list>
#include <variant>
#include <vector>

// Settings of the plug-in that consist of a few values, such as "Y 3 -1" for true, 3, -1.

using PrefValue = std::variant<bool, std::int32_t, double, FormString>;

// An index from 0 on is written behind the key.
void WritePref(
    const char* section, const char* key, std::initializer_list<PrefValue> values, int index = -1);

// Reads one value for each letter of the format: b bool, d and l integer, x and f double, s string.
// Nothing when the preference is missing, and only as many as it holds.
std::vector<PrefValue> ReadPref(
    const char* section, const char* key, const char* format, int index = -1);
