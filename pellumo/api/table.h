#pragma once

#include "pellumo/api/types.h"

#include <utility>

// A host function table is an array of routine pointers that callers reach by number; entries count
// from 1. Its header lists the entries once, typed, and both sides use that list: the plug-in calls
// `Cos.getDictEntry(dictionary, key)`, the host puts its routine behind `Cos.getDictEntry`.

using TableRoutine = void (*)();
using HostTable = TableRoutine*;

template <class Table> struct FunctionTable {
    // The table as this side of the border obtained it; null while it is absent.
    static inline HostTable routines = nullptr;
    explicit operator bool() const { return routines != nullptr; }
};

template <class Table, int entryNumber, class Signature> struct TableEntry;

template <class Table, int entryNumber, class Result, class... Parameters>
struct TableEntry<Table, entryNumber, Result(Parameters...)> {
    using Routine = Result (*)(Parameters...);
    static constexpr int number = entryNumber;

    Result operator()(Parameters... arguments) const
    {
        return reinterpret_cast<Routine>(Table::routines[number])(
            std::forward<Parameters>(arguments)...);
    }
};
