#pragma once

#include <cstdint>

// A state of accessible objects, beside those of AccessibleObjectDesc, that the host knows: by the
// design of its form nothing is beside the object, and it is told where the form has it.
inline constexpr std::uint32_t standsAloneState = 0x8000000;
