/*
 * Lists what a host cabinet holds by enumerating it into keys and types, from which the key list
 * and the text copies are then drawn.
 */
#include "forms/util/values/cab_entries.h"

#include "forms/host/tables/host_callback.h"

namespace {

bool addEntry(HostCab, const char* key, CabType type, void* entries)
{
    // The key is copied into a string of the list's own, so no pointer into the cabinet is kept.
    static_cast<std::vector<CabEntry>*>(entries)->push_back({key, type});
    return true;
}

}

std::vector<CabEntry> ListCabEntries(HostCab cabinet)
{
    std::vector<CabEntry> entries;
    if (cabinet)
        ASExtra.enumerateCab(cabinet, hostCallback<addEntry>(), &entries);
    return entries;
}

std::vector<std::string> CollectCabKeys(HostCab cabinet)
{
    std::vector<std::string> keys;
    for (CabEntry& entry : ListCabEntries(cabinet))
        keys.push_back(std::move(entry.key));
    return keys;
}

std::vector<CAS::Text> CollectCabTexts(HostCab cabinet)
{
    std::vector<CAS::Text> texts;
    for (const auto& [key, type] : ListCabEntries(cabinet))
        if (type == CabType::text)
            texts.push_back(CAS::Text::fromTextHandle(ASExtra.getCabText(cabinet, key.c_str())));
    return texts;
}

CAS::Cab GetOrCreateCab(CAS::Cab& cabinet, const CAS::CabKey& key)
{
    if (!cabinet.getCab(key).handle())
        cabinet.putCab(key, CAS::Cab::create());
    // Fetched again, so that the result is the cabinet as now stored under the key.
    return cabinet.getCab(key);
}
