#pragma once

#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"
#include "pellumo/api/pub_sec.h"

namespace pellumo {

void installSecurityTables();

// The routines behind DigSigPrivHFT, DoravizurUrovar and PubSecHFT: their entry files say what they
// do.
namespace security {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/DigSigPrivHFT.def"
#include "pellumo/api/entries/DoravizurUrovar.def"
#include "pellumo/api/entries/PubSecHFT.def"
#undef ENTRY
#undef NAMED
}

}
