#pragma once

#include "forms/host/values/text.h"

struct FieldScripts;

// The built-in formats write their settings as the arguments of one script call. Here they are
// taken out again; what a script doesn't say keeps its default.

struct NumberFormatSettings {
    std::int16_t decimals = 2;
    std::int32_t negativeStyle = 0; // 1 red, 2 in parentheses, 3 both
    std::int32_t separatorStyle = 0; // 0 1,234.56; 1 1234.56; 2 1.234,56; 3 1234,56
    CAS::Text currency;
    std::int32_t currencyPosition = 0;
};
NumberFormatSettings ParseNumberFormatScript(const FieldScripts& scripts);
