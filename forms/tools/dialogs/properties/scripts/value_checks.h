#pragma once

#include "forms/util/strings/form_string.h"

#include <span>

struct FieldScripts;

// Whether scripts would take a value, had it been typed. They show no errors, and may delete any
// field. Where scripts are off, every value passes.

bool PassesKeystrokeScript(const FormString& value, const FieldScripts& scripts);
bool PassesValidateScript(const FormString& value, const FieldScripts& scripts);

// By the scripts of all these widgets' fields. An alert tells of a refusal: the first message names
// the format, the second is for a validation. False also when the check has deleted a field.
bool CheckValueWithFieldScripts(PDDoc document, std::span<const PDAnnot> widgets,
    const FormString& value, std::int32_t formatMessage, std::int32_t validationMessage);
