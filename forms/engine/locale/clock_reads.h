#pragma once

#include <cstdint>

// How often the scripts of XFA forms have asked for the present date or time, or for something
// random: what they have made of that would be something else tomorrow.
inline std::int32_t xfaClockReads = 0;

// By how many seconds calculations find the clock ahead, or behind: an answer has a day of its own.
inline std::int64_t calculationClockAhead = 0;
