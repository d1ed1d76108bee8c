/*
 * Keeps one record for each distinct name, so that atoms compare by pointer. InternAtom hashes a
 * name, looks it up and adds it only when the lookup fails; FindAtom stops after the lookup.
 * Records sit in a deque, their characters in an arena, and buckets chain the records by hash.
 * Growing relinks the chains but leaves the records in place, so atoms already handed out stay
 * valid.
 */
#include "forms/engine/base/atoms.h"

#include <cstring>
#include <deque>
#include <memory_resource>
#include <vector>

namespace {

// Every name of the process. It is never taken down: atoms of static objects may outlive anything.
class xqAtomTable {
public:
    xqAtomTable()
    {
        for (const std::string_view name : {"", "*", "0", "1"})
            add(name, std::hash<std::string_view>{}(name));
    }

    xqAtom::Record* lookup(std::string_view name, std::size_t hash) const noexcept
    {
        // The mask reaches every bucket only while their number is a power of two: 4096 at first,
        // then doubled.
        xqAtom::Record* record = buckets_[hash & (buckets_.size() - 1)];
        while (record
            && (record->hash != hash || name != std::string_view(record->text, record->length)))
            record = record->next;
        return record;
    }

    // Doesn't look for the name: adding one twice would give two unequal atoms for it.
    const xqAtom::Record* add(std::string_view name, std::size_t hash)
    {
        // The first 4096 buckets take 3072 records; the next record doubles them.
        if (records_.size() >= buckets_.size() / 4 * 3)
            grow();
        char* text = static_cast<char*>(texts_.allocate(name.size() + 1, 1));
        std::memcpy(text, name.data(), name.size());
        text[name.size()] = '\0';
        xqAtom::Record& record = records_.emplace_back(
            xqAtom::Record{text, static_cast<std::uint32_t>(name.size()), hash});
        link(record);
        return &record;
    }

private:
    void link(xqAtom::Record& record) noexcept
    {
        xqAtom::Record*& first = buckets_[record.hash & (buckets_.size() - 1)];
        record.next = first;
        first = &record;
    }

    void grow()
    {
        buckets_.assign(buckets_.size() * 2, nullptr);
        for (xqAtom::Record& record : records_)
            link(record);
    }

    std::vector<xqAtom::Record*> buckets_ = std::vector<xqAtom::Record*>(4096);
    std::deque<xqAtom::Record> records_; // they never move
    std::pmr::monotonic_buffer_resource texts_;
};

xqAtomTable& atomTable()
{
    static auto& table = *new xqAtomTable;
    return table;
}

}

xqAtom InternAtom(std::string_view name)
{
    // c_str() would end at a NUL, so the name ends there too.
    name = name.substr(0, name.find('\0'));
    const std::size_t hash = std::hash<std::string_view>{}(name);
    if (const xqAtom::Record* record = atomTable().lookup(name, hash))
        return xqAtom(record);
    return xqAtom(atomTable().add(name, hash));
}

xqAtom FindAtom(std::string_view name) noexcept
{
    return xqAtom(atomTable().lookup(name, std::hash<std::string_view>{}(name)));
}
