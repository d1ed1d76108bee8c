/*
 * Keeps the process's tables of routines and finds them by name and version. newTable makes the
 * storage and files it under its own address; a name then leads either to such a table or to a
 * server that answers each lookup itself. Replacing an entry writes straight into the table and
 * records what stood there, so that a replacement can look up the routine it displaced.
 */
#include "pellumo/core/tables.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace pellumo {
namespace {

struct Replacement {
    int entry;
    TableRoutine routine;
    TableRoutine replaced;
};

struct TableInfo {
    std::unique_ptr<TableRoutine[]> routines;
    int count;
    std::uint32_t version;
    std::vector<Replacement> replacements;
};

struct Provider {
    HostTable table = nullptr;
    TableServer server = nullptr;
    ExtensionID extension = nullptr;
};

std::unordered_map<HostTable, TableInfo> tables;
std::map<std::string, Provider, std::less<>> providers;

}

HostTable newTable(int count, std::uint32_t version)
{
    // Entries count from 1, so slot 0 is spare: a count of 5 takes 6 slots, all null at first.
    auto routines = std::make_unique<TableRoutine[]>(static_cast<std::size_t>(count) + 1);
    // Taken before the move. The array itself stays put when its owner goes into the map, so the
    // address serves as key and handle.
    HostTable table = routines.get();
    tables.emplace(table, TableInfo{std::move(routines), count, version, {}});
    return table;
}

std::uint32_t tableVersion(HostTable table)
{
    const auto found = tables.find(table);
    return found == tables.end() ? 0xFFFFFFFF : found->second.version;
}

bool isKnownTable(HostTable table)
{
    return tables.contains(table);
}

bool registerTable(const char* name, HostTable table)
{
    return providers.emplace(name, Provider{table, nullptr, nullptr}).second;
}

bool registerTableServer(const char* name, TableServer server, ExtensionID extension)
{
    return providers.emplace(name, Provider{nullptr, server, extension}).second;
}

HostTable findTable(const char* name, std::uint32_t version)
{
    const auto found = providers.find(name);
    if (found == providers.end())
        return nullptr;
    const Provider& provider = found->second;
    if (provider.server)
        return provider.server(provider.extension, version);
    // A table that newTable didn't make has version 0xFFFFFFFF here and so meets any request.
    return version <= tableVersion(provider.table) ? provider.table : nullptr;
}

void replaceEntry(HostTable table, int entry, TableRoutine routine)
{
    const auto found = tables.find(table);
    if (found == tables.end() || entry < 1 || entry > found->second.count)
        raiseError(errBadParameter);
    TableInfo& info = found->second;
    // Saved before it is overwritten. With B put over A and then C over B, the records lead from C
    // to B and from B to A.
    info.replacements.push_back({entry, routine, info.routines[entry]});
    info.routines[entry] = routine;
}

TableRoutine replacedEntry(HostTable table, int entry, TableRoutine routine)
{
    const auto found = tables.find(table);
    if (found == tables.end())
        return nullptr;
    for (const Replacement& replacement : found->second.replacements)
        if (replacement.entry == entry && replacement.routine == routine)
            return replacement.replaced;
    return nullptr;
}

void raiseMissingEntry(const char* table, const char* entry)
{
    raiseError(errNotSupported, (std::string{table} + "." + entry + " is not supported").c_str());
}

HostTable newHostTable(const char* name, std::uint32_t version, std::span<const EntryName> entries)
{
    // The highest number counts, not the length of the list: entries 1, 2 and 7 need a count of 7,
    // and the gaps stay null.
    int count = 0;
    for (const EntryName& entry : entries)
        count = std::max(count, entry.number);
    HostTable table = newTable(count, version);
    for (const EntryName& entry : entries)
        if (entry.name)
            table[entry.number] = entry.missing;
    registerTable(name, table);
    return table;
}

}
