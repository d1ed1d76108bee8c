#pragma once

#include "forms/engine/base/xq_string.h"

#include <span>
#include <vector>

namespace CAS {
class Cab;
}

// Texts by their keys, in the byte order of the keys. A key may occur several times; a new record
// then stands right behind the first one.
class StringKeyedMap {
public:
    struct Record {
        xqString key;
        xqString value;
    };

    void insert(const xqString& key, const xqString& value);
    const Record* find(const xqString& key) const; // the first one, or null
    void clear() { records_.clear(); }
    const std::vector<Record>& records() const { return records_; }

private:
    std::vector<Record> records_;
};

// Each map that has records becomes a cabinet of texts under its number; those without a key or a
// value are left out.
void StringKeyedMapListToCabs(std::span<const StringKeyedMap> maps, CAS::Cab& out);

// Stores the flags under "0": "0" for 0, "1" for 1, "X" for any other.
void PutTriStateString(std::span<const std::uint32_t> flags, CAS::Cab& cabinet);
