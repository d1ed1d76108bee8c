#pragma once

#include <chrono>
#include <cstdint>

// How much of the processor's time a form may take to be laid out, with its data: a small file can
// ask for any number of rows and pages. Honest forms of some hundred pages take a few seconds, and
// half a minute on slow machines.
inline constexpr std::chrono::seconds longestLayout{60};

// Raised by a form that takes more.
inline constexpr std::int32_t errTakesTooLong = 0x4003000E;
