#pragma once

#include "pellumo/api/cos.h"

// The routines behind the Cos table, for the rest of the host: pellumo::cos::getDictEntry(...) and
// so on, one for each entry of the table.

namespace pellumo::cos {

#define ENTRY(number, result, entry, parameters) result entry parameters;
#define NAMED(number, entry)
// clang-format off
#include "pellumo/api/entries/Cos.def"
// clang-format on
#undef ENTRY
#undef NAMED

}
