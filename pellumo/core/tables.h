#pragma once

#include "pellumo/api/table.h"
#include "pellumo/core/errors.h"

#include <cstdio>
#include <span>
#include <type_traits>

namespace pellumo {

// Answers a request for a table at a version; null when it serves only older ones.
using TableServer = HostTable (*)(ExtensionID, std::uint32_t version);

// A new table whose entries 1 to `count` are null. It lives as long as the process.
HostTable newTable(int count, std::uint32_t version);

// 0xFFFFFFFF when the table was made without a version or is not known.
std::uint32_t tableVersion(HostTable table);
bool isKnownTable(HostTable table);

// False when the name is taken.
bool registerTable(const char* name, HostTable table);
bool registerTableServer(const char* name, TableServer server, ExtensionID extension);

// Null when no table of that name serves this version.
HostTable findTable(const char* name, std::uint32_t version);

// Puts a routine in front of the entry's present one, which replacedEntry then finds by that
// routine.
void replaceEntry(HostTable table, int entry, TableRoutine routine);
TableRoutine replacedEntry(HostTable table, int entry, TableRoutine routine);

// Fills a table of the host. Entries that nobody sets raise errNotSupported and name themselves.
//
//     TableBuilder<CosTable> table{0x50000};
//     table.set(Cos.getNullObject, nullObject);
template <class Table> class TableBuilder {
public:
    explicit TableBuilder(std::uint32_t version);

    template <int number, class Result, class... Parameters>
    void set(TableEntry<Table, number, Result(Parameters...)>,
        std::type_identity_t<Result (*)(Parameters...)> routine)
    {
        table_[number] = reinterpret_cast<TableRoutine>(routine);
    }

private:
    HostTable table_;
};

struct EntryName {
    int number;
    const char* name;
    TableRoutine missing; // what stands there until somebody sets the entry
};

[[noreturn]] void raiseMissingEntry(const char* table, const char* entry);
HostTable newHostTable(const char* name, std::uint32_t version, std::span<const EntryName> entries);

}

// The builder's constructor for one table, in the file that fills it:
//     #define PELU_ENTRIES "pellumo/api/entries/Cos.def"
//     #define PELU_TABLE_TYPE CosTable
//     #include "pellumo/core/table_builder.inc"
