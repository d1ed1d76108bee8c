#pragma once

#include "pellumo/api/as_extra.h"

namespace pellumo {

void installTextTables();

// The routines behind ASExtra, for the host's own use: entries/ASExtra.def says what they do.
namespace text {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/ASExtra.def"
#undef ENTRY
#undef NAMED
}

}
