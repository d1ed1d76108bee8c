#pragma once

#include "pellumo/api/eshft.h"

namespace pellumo {

void installScriptTable();

// The routines behind ESHFT, for the host's own use: entries/ESHFT.def says what they do.
namespace script {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/ESHFT.def"
#undef ENTRY
#undef NAMED
}

}
