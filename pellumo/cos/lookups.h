#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <optional>

namespace pellumo::cos {

// What readers of a dictionary or stream ask most.
bool hasName(CosObj dictionary, const char* key, const char* name);
std::optional<std::int64_t> integerEntry(CosObj dictionary, const char* key);

// A number of any kind, with all its digits; nothing for another object.
std::optional<double> numberOf(CosObj object);

}
