#pragma once

#include "pellumo/api/types.h"

#include <concepts>
#include <cstddef>
#include <utility>

// A host function table is an array of routine pointers that callers reach by number; entries count
// from 1. Its header lists the entries once, typed, and both sides use that list: the plug-in calls
// `Cos.getDictEntry(dictionary, key)`, the host puts its routine behind `Cos.getDictEntry`.

using TableRoutine = void (*)();
using HostTable = TableRoutine*;

// Defined on the host's side and in tests, where a routine may be handed over as it is.
template <class Routine> struct MadeByHostCallbackOrMakeCallback;
#ifndef PELLUMO_PLUGIN
template <class Routine> struct MadeByHostCallbackOrMakeCallback {
};
#endif

// What an entry takes for a routine that the host will call. The plug-in's exceptions must not run
// through the host, so a routine of its own is none: hostCallback and makeCallback put a guard
// around it.
template <class Signature> class HostCallback;

template <class Result, class... Parameters> class HostCallback<Result(Parameters...)> {
public:
    using Routine = Result (*)(Parameters...);

    HostCallback(std::nullptr_t = nullptr) { }
    template <std::convertible_to<Routine> Bare>
    HostCallback(Bare routine)
        : routine_(routine)
    {
        static_assert(sizeof(MadeByHostCallbackOrMakeCallback<Bare>));
    }
    // Where the signature depends on what is asked for, the entry has TableRoutine.
    template <class Other>
    HostCallback(HostCallback<Other> callback)
        : routine_(reinterpret_cast<Routine>(typename HostCallback<Other>::Routine{callback}))
    {
        static_assert(std::same_as<Routine, TableRoutine>);
    }

    operator Routine() const { return routine_; }

private:
    friend struct CallbackMaker; // of the plug-in

    Routine routine_ = nullptr;
};

// How the callers of an entry hand over what it takes.
template <class Parameter> struct TableArgument {
    using Type = Parameter;
};
template <class Result, class... Parameters> struct TableArgument<Result (*)(Parameters...)> {
    using Type = HostCallback<Result(Parameters...)>;
};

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

    Result operator()(typename TableArgument<Parameters>::Type... arguments) const
    {
        return reinterpret_cast<Routine>(Table::routines[number])(
            static_cast<Parameters&&>(arguments)...);
    }
};
