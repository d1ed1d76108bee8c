#pragma once

#include "pellumo/api/spell_domain.h"

// "Check Spelling": the texts that plug-ins offer go through the spelling dialog.

namespace pellumo::speller {

bool addDomain(SpellDomainRecord* domain);
void removeDomain(SpellDomainRecord* domain);

bool canCheckSpelling(ViewDoc document); // which may be null
// Checks what is selected, when a domain has text there, and else of every page. Errors of the
// plug-ins pass through.
void checkSpelling(ViewDoc document);

}
