#pragma once

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/forms_private.h"
#include "pellumo/api/pelu_text_services.h"
#include "pellumo/api/xfa.h"

#include <type_traits>

// The routines behind the tables that other plug-ins call. A folder puts its own there in a
// function that its exported_entries.h declares and that exported_tables.cpp calls:
//
//     exportEntry(Forms.isFieldValid, [](CPDField* field) { return field != nullptr; });
//
// An entry that nobody sets raises errNotSupported and names itself. No exception but a
// host error leaves one.

// The routine of entry 1 first.
template <class Table> TableRoutine* exportedRoutines();
template <> TableRoutine* exportedRoutines<FormsTable>();
template <> TableRoutine* exportedRoutines<FormsPrivateHFTTable>();
template <> TableRoutine* exportedRoutines<PeluTextServicesTable>();
template <> TableRoutine* exportedRoutines<XFATable>();

template <class Table, int number, class Result, class... Parameters>
void exportEntry(TableEntry<Table, number, Result(Parameters...)>,
    std::type_identity_t<Result (*)(Parameters...)> routine)
{
    using Entry = TableEntry<Table, number, Result(Parameters...)>;
    exportedRoutines<Table>()[number - 1] = reinterpret_cast<TableRoutine>(
        callbacks::Guards<Entry, 1, Result, Parameters...>::around(routine));
}
