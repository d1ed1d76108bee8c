/*
 * Keeps the entries in a list, in the order they were added, and an index whose keys are views of
 * their names, so a name must not change while its entry is in here.
 */
#include "forms/package/zip/records.h"

#include <iterator>
#include <utility>

namespace pkg::zip {

ZpCentralDir::EntryPtr ZpCentralDir::findEntry(std::string_view name) const
{
    const auto [first, last] = byName_.equal_range(name);
    return first == last ? nullptr : *first->second;
}

void ZpCentralDir::addEntry(EntryPtr entry)
{
    const std::string_view name = entry->name;
    entries_.push_back(std::move(entry));
    byName_.emplace(name, std::prev(entries_.end()));
}

void ZpCentralDir::removeEntry(std::string_view name)
{
    // The keys are parts of the entries, and `name` may be, too.
    const auto [first, last] = byName_.equal_range(name);
    // The removed entries live on in this list until the index is erased, since its keys point
    // into their names.
    std::list<EntryPtr> removed;
    for (auto found = first; found != last; ++found)
        removed.splice(removed.end(), entries_, found->second);
    byName_.erase(first, last);
}

}
