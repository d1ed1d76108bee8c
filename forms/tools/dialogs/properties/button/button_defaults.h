#pragma once

#include "pellumo/api/types.h"

// What new push buttons get: the key "Button" of their defaults.
void SaveButtonPropertyDefaults(Atom highlightMode, std::uint32_t layout);
