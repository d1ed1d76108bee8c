#pragma once

#include "pellumo/api/spell_domain.h"

// What the speller has corrected goes into the current field: whole into one of plain text, range
// by range into one of rich text. Both answer 0 when the field refuses it, and after a host error.

std::uint16_t ReplaceDomainText(SpellDomainRecord* record); // no range can follow it
std::uint16_t ReplaceDomainRichRange(SpellDomainRecord* record);
