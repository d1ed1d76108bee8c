#pragma once

#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/types.h"

#include <cstddef>

// The texts that people read, by their numbers; an empty one where a number names none.

void LoadUIString(std::int32_t id, HostText text);
// In the encoding of the user interface, cut to fit; the buffer always ends with a zero byte.
void LoadUIStringBytes(std::int32_t id, char* buffer, std::size_t size);
