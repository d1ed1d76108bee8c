#pragma once

// Offers the texts of fields to the host's speller, in two domains: the field that has the focus,
// and all fields. Both are handlers of the host's notifications.

inline constexpr const char* spellDomainRequests[]
    = {"Spell:Need Domain", "Spell:Need All Domains"};

void RegisterSpellDomains(void* data, void* clientData); // at the first of those
void RemoveSpellDomains(void* clientData);
