#pragma once

#include "forms/host/values/cab.h"
#include "pellumo/api/as_extra.h"

#include <string>
#include <vector>

// What is in a cabinet, in the order in which it came there. Nothing for a null one.

struct CabEntry {
    std::string key;
    CabType type;
};
std::vector<CabEntry> ListCabEntries(HostCab cabinet);

std::vector<std::string> CollectCabKeys(HostCab cabinet);
std::vector<CAS::Text> CollectCabTexts(
    HostCab cabinet); // copies; values of other types are skipped

// The cabinet inside, to be worked on in place; made when it is missing.
CAS::Cab GetOrCreateCab(CAS::Cab& cabinet, const CAS::CabKey& key);
