#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>

// Small data that the plug-in hangs on objects of the host, such as documents on screen, under two
// names. It stays until it is removed: the host's object doesn't know of it.

void SetObjectData(const void* owner, Atom first, Atom second, std::string_view data); // a copy
bool RemoveObjectData(const void* owner, Atom first, Atom second); // false when there is none
// Null when there is none. Lent until the data is set anew or removed.
const std::string* GetObjectData(const void* owner, Atom first, Atom second);
