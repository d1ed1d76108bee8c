#include "forms/util/strings/string_keyed_map.h"

#include "forms/host/values/cab.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/engine_strings.h"

#include <algorithm>
#include <string>

namespace {

// Where the first record of the key is or would be.
template <class Records> auto positionOf(Records& records, const xqString& key)
{
    return std::lower_bound(records.begin(), records.end(), key,
        [](const StringKeyedMap::Record& record, const xqString& key) {
            return record.key.view() < key.view();
        });
}

}

void StringKeyedMap::insert(const xqString& key, const xqString& value)
{
    auto position = positionOf(records_, key);
    if (position != records_.end() && position->key == key)
        ++position;
    records_.insert(position, {key, value});
}

const StringKeyedMap::Record* StringKeyedMap::find(const xqString& key) const
{
    const auto position = positionOf(records_, key);
    return position != records_.end() && position->key == key ? &*position : nullptr;
}

void StringKeyedMapListToCabs(std::span<const StringKeyedMap> maps, CAS::Cab& out)
{
    for (std::size_t i = 0; i < maps.size(); ++i) {
        if (maps[i].records().empty())
            continue;
        CAS::Cab cabinet = CAS::Cab::create();
        for (const auto& [key, value] : maps[i].records())
            if (!key.isEmpty() && !value.isEmpty())
                cabinet.putTextAdopt(key.c_str(), NewASTextFromXQString(value));
        out.putCab(static_cast<std::int32_t>(i), std::move(cabinet));
    }
}

void PutTriStateString(std::span<const std::uint32_t> flags, CAS::Cab& cabinet)
{
    std::string states;
    for (const std::uint32_t flag : flags)
        states += flag == 0 ? '0' : flag == 1 ? '1' : 'X';
    cabinet.putTextAdopt("0", CAS::Text::fromBytes(states.c_str()));
}
