#pragma once

#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"
#include "pellumo/api/pub_sec.h"

namespace pellumo {

void installSecurityTables();

// The routines behind DigSigHFT, DigSigPrivHFT, DoravizurUrovar and PubSecHFT: their entry files
// say what they do.
namespace security {
#define ENTRY(number, result, name, parameters) result name parameters;
#define NAMED(number, name)
#include "pellumo/api/entries/DigSigHFT.def"
#include "pellumo/api/entries/DigSigPrivHFT.def"
#include "pellumo/api/entries/DoravizurUrovar.def"
#include "pellumo/api/entries/PubSecHFT.def"
#undef ENTRY
#undef NAMED

void announceToPlugins(); // after their init
void addScriptObjects(); // `security`, and what fields have for signing
// From now on nobody does to a document what its certification forbids.
void enforceCertifications();
void forgetLocks(PDDoc document); // one was made or cleared
bool isSignedAnywhere(PDDoc document);

// Tells whoever has registered for the event.
void tellOfSignature(std::int32_t event, PDDoc document, PDAnnot annotation);
}

}
