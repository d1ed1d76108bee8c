#pragma once

#include "pellumo/api/core.h"

#include <type_traits>
#include <utility>

namespace pellumo {

// Stands in for an entry of a table as long as it lives.
template <class Table, int number, class Signature> class Replaced {
public:
    Replaced(TableEntry<Table, number, Signature>, std::type_identity_t<Signature*> routine)
        : before_(std::exchange(Table::routines[number], reinterpret_cast<TableRoutine>(routine)))
    {
    }
    ~Replaced() { Table::routines[number] = before_; }
    Replaced(const Replaced&) = delete;
    Replaced& operator=(const Replaced&) = delete;

private:
    TableRoutine before_;
};

}
