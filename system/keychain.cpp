/*
 * Holds passwords in a map by service and overwrites the bytes of each before its entry goes. The
 * destructor empties the map through remove for that reason.
 */
#include "system/keychain.h"

#include <cstring>

namespace os {

Keychain::~Keychain()
{
    while (!items_.empty())
        remove(items_.begin()->first);
}

bool Keychain::add(const std::string& service, std::string_view account, std::string_view label,
    std::string_view password)
{
    const auto [entry, isNew] = items_.try_emplace(service);
    // An existing entry is left alone, so only a new one is filled.
    if (isNew) {
        entry->second.account = account;
        entry->second.label = label;
        entry->second.password = password;
    }
    return isNew;
}

const Keychain::Item* Keychain::find(const std::string& service) const
{
    const auto entry = items_.find(service);
    return entry == items_.end() ? nullptr : &entry->second;
}

void Keychain::remove(const std::string& service)
{
    const auto entry = items_.find(service);
    if (entry == items_.end())
        return;
    std::string& password = entry->second.password;
    // A plain memset right before the erase might be optimised away.
    explicit_bzero(password.data(), password.size());
    // `service` may be this entry's own key, as from the destructor, and is gone after this.
    items_.erase(entry);
}

}
