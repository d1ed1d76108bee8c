#pragma once

#include <cstdint>

// The texts that people read, by the names under which the resources hold them.
enum UIStringId : std::int16_t {
#define KEY(index, key) key = index,
#include "forms/host/resources/ui_string_keys.inc"
#undef KEY
};
inline constexpr std::int32_t uiStringCount = 2334; // some numbers below it name no text
