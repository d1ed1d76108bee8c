#pragma once

#include "pellumo/api/as_extra.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

namespace pellumo {

struct DestroyText {
    void operator()(HostText text) const { text::destroyText(text); }
};
struct DestroyCab {
    void operator()(HostCab cabinet) const { text::destroyCab(cabinet); }
};
struct FreeMemory {
    void operator()(void* memory) const { support::freeMemory(memory); }
};

struct CabString {
    explicit CabString(char* string)
        : characters(string)
    {
    }
    std::unique_ptr<char, FreeMemory> characters;
};

using CabText = std::unique_ptr<HostTextRecord, DestroyText>;
using CabCabinet = std::unique_ptr<HostCabRecord, DestroyCab>;

struct CabBinary {
    std::unique_ptr<void, FreeMemory> bytes;
    std::int32_t length = 0;

    std::string_view view() const
    {
        return {static_cast<const char*>(bytes.get()), static_cast<std::size_t>(length)};
    }
};

struct CabPointer {
    std::string typeName;
    std::unique_ptr<void, void (*)(void*)> pointer;
};

// One alternative for each CabType, at its number. Texts, strings and cabinets are never null: null
// is a value of its own.
using CabValue = std::variant<bool, std::int32_t, Atom, double, CabString, CabText, CabBinary,
    CabPointer, CabCabinet, std::monostate, std::uint32_t, std::int64_t>;

inline CabType typeOf(const CabValue& value)
{
    return static_cast<CabType>(value.index());
}

}

// What a HostCab points to. Entries keep the order in which their keys came; they may come and go
// while somebody walks over them.
struct HostCabRecord {
    struct Entry {
        std::string key;
        pellumo::CabValue value;
    };
    std::map<std::uint64_t, Entry> entries;
    std::map<std::string, std::uint64_t, std::less<>> positions;
    std::uint64_t nextPosition = 0;
    std::uint64_t nextNumber = 0; // the key of the next value that comes without one

    // Null when there is none.
    const pellumo::CabValue* find(std::string_view key) const;
    void put(std::string key, pellumo::CabValue value);
};
