#pragma once

#include "pellumo/api/table.h"

#include <set>

namespace pellumo {

// Tables that are there while nobody stands behind them. Plug-ins ask before they use one, and
// leave it alone then.
inline std::set<HostTable>& dormantTables()
{
    static std::set<HostTable> tables;
    return tables;
}

}
