/*
 * Fills four function tables with the routines of namespace security. Three of the .def lists are
 * expanded into one set() call for each entry, and security.h makes its declarations from the same
 * lists, so an entry added there needs a routine to link.
 */
#include "pellumo/core/tables.h"
#include "pellumo/security/security.h"

#define PELU_TABLE_TYPE DigSigHFTTable
#define PELU_ENTRIES "pellumo/api/entries/DigSigHFT.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE DigSigPrivHFTTable
#define PELU_ENTRIES "pellumo/api/entries/DigSigPrivHFT.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE DoravizurUrovarTable
#define PELU_ENTRIES "pellumo/api/entries/DoravizurUrovar.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PubSecHFTTable
#define PELU_ENTRIES "pellumo/api/entries/PubSecHFT.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void installSecurityTables()
{
// NAMED lines set nothing, so the macro stays empty for the three lists below.
#define NAMED(number, name)
    TableBuilder<DigSigHFTTable> fields{1};
#define ENTRY(number, result, name, parameters) fields.set(DigSigHFT.name, security::name);
#include "pellumo/api/entries/DigSigHFT.def"
#undef ENTRY

    TableBuilder<DigSigPrivHFTTable> signatures{1};
#define ENTRY(number, result, name, parameters) signatures.set(DigSigPrivHFT.name, security::name);
#include "pellumo/api/entries/DigSigPrivHFT.def"
#undef ENTRY

    TableBuilder<DoravizurUrovarTable> ciphers{1};
#define ENTRY(number, result, name, parameters) ciphers.set(DoravizurUrovar.name, security::name);
#include "pellumo/api/entries/DoravizurUrovar.def"
#undef ENTRY
#undef NAMED

    // This list isn't expanded here, so a further entry in PubSecHFT.def would need its own set().
    TableBuilder<PubSecHFTTable> envelopes{1};
    envelopes.set(PubSecHFT.buildSecureEnvelope, security::buildSecureEnvelope);
}

}
