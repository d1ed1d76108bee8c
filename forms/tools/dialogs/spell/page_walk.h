#pragma once

#include "pellumo/api/spell_domain.h"

// Hands over the text of the next field of the record's page, and brings that field into view.
// Widgets come in the order of the page's annotations, an XFA form's fields in that of the Tab key.
std::uint16_t GetAllFieldsDomainText(SpellDomainRecord* record);
