#pragma once

#include "pellumo/api/pelu_view.h"

enum FieldIconSize : std::int32_t { largeFieldIcon = 3, smallFieldIcon = 4 };

// Null for Atom::none. Types without a picture of their own share one.
HostImage GetFieldTypeIcon(Atom type, FieldIconSize size);
