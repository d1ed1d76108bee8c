#pragma once

#include "forms/fields/autofill/engine/active_form.h"

// The data file's text: the whole model, and behind it the forms that were learnt since.

constexpr std::uint32_t autoFillFormatVersion = 2;

// Raises std::ios_base::failure, or AFError for a missing text. What was read until then stays.
void ReadAutoFillData(AFModel& model, std::string_view text);
std::string WriteAutoFillData(const AFModel& model); // empty for an empty one
std::string WriteAutoFillForm(const AFActiveForm& form); // to be appended
