#pragma once

#include <cstdint>

// A flag of documents: something in the file is to go with the next "Save", which only adds to it
// otherwise.
inline constexpr std::uint32_t docNeedsWholeSave = 2;
