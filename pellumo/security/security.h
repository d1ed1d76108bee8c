#pragma once

#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"

namespace pellumo {

void installSecurityTables();

// The routines behind DigSigPrivHFT and DoravizurUrovar: their entry files say what they do.
namespace security {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/DigSigPrivHFT.def"
#include "pellumo/api/entries/DoravizurUrovar.def"
#undef ENTRY
#undef NAMED
}

}
