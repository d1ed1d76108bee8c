#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// The small pictures that the plug-in ships.

// The PNG file of that name, which stays as long as the process; hyphens, full stops and blanks of
// the name count as underscores. False, and null and 0, when there is none.
bool GetEmbeddedIcon(const char* name, const void** bytes, std::uint32_t* size);

// Null when there is none of that number.
Cursor GetEmbeddedCursor(std::uint16_t number);
