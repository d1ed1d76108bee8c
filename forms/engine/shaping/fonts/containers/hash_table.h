#pragma once

#include "forms/engine/shaping/fonts/containers/pools.h"

#include <utility>

namespace shaping {

// Records by their `name` and `platform`. A record stays where it is, and shadows earlier ones of
// its key.
template <class Record> class WRHashTable {
public:
    struct Entry : Record {
        Entry* next;
        Entry** link; // what points to it: thousands of one name may go, the oldest first
    };

    explicit WRHashTable(std::size_t bucketCount)
        : bucketCount_(bucketCount)
    {
    }
    ~WRHashTable() { removeAll(); }

    Record& insert(Record record)
    {
        buckets_.resize(bucketCount_);
        Entry*& head = buckets_[bucketOf(record.name)];
        head = new (pool_.allocate()) Entry{std::move(record), head, &head};
        if (head->next)
            head->next->link = &head->next;
        ++count_;
        return *head;
    }
    // Null without. Occurrences count from the newest.
    Record* find(std::string_view name, std::uint16_t platform, int occurrence = 0) const
    {
        for (Entry* entry = getBucket(bucketOf(name)); entry; entry = entry->next) {
            if (entry->platform == platform && entry->name == name && occurrence-- == 0)
                return entry;
        }
        return nullptr;
    }
    // The first that is wanted, bucket by bucket.
    template <class Test> Record* findIf(Test isWanted) const
    {
        for (Entry* entry : buckets_) {
            for (; entry; entry = entry->next) {
                if (isWanted(*entry))
                    return entry;
            }
        }
        return nullptr;
    }
    void remove(Record& record) { unlink(static_cast<Entry*>(&record)); }
    void removeAll()
    {
        for (Entry*& head : buckets_) {
            while (head)
                unlink(head);
        }
    }

    std::size_t getCount() const { return count_; }
    std::size_t getBucketCount() const { return bucketCount_; }
    // Only before the first record.
    void setBucketCount(std::size_t count)
    {
        bucketCount_ = buckets_.empty() ? count : bucketCount_;
    }
    Entry* getBucket(std::size_t index) const
    {
        return buckets_.empty() ? nullptr : buckets_[index];
    }

private:
    // FNV-1.
    std::size_t bucketOf(std::string_view name) const
    {
        std::uint32_t hash = 2166136261;
        for (const char byte : name)
            hash = hash * 16777619 ^ static_cast<unsigned char>(byte);
        return hash % bucketCount_;
    }
    void unlink(Entry* entry)
    {
        *entry->link = entry->next;
        if (entry->next)
            entry->next->link = entry->link;
        entry->~Entry();
        pool_.free(entry);
        --count_;
    }

    WRAllocPool pool_{sizeof(Entry), 16};
    std::size_t bucketCount_;
    std::vector<Entry*> buckets_;
    std::size_t count_ = 0;
};

}
