#pragma once

#include <cstdint>

namespace pellumo {

// Bytes that nobody can guess. False when the system gives none.
bool generateRandomBytes(void* bytes, std::int32_t count);

}
