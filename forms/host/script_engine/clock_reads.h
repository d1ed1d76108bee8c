#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// How often scripts in this context have asked for the present date or time, or for a random
// number: what they have made of that would be something else tomorrow.
std::int32_t CountClockReads(ScriptContext context);
