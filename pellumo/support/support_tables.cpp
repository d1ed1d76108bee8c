/*
 * Fills the PeluSupport and PerformanceTimer tables with the routines behind them.
 */
#include "pellumo/api/performance_timer.h"

#include "pellumo/api/pelu_support.h"
#include "pellumo/core/tables.h"
#include "pellumo/support/event_marks.h"
#include "pellumo/support/support.h"

#define PELU_TABLE_TYPE PeluSupportTable
#define PELU_ENTRIES "pellumo/api/entries/PeluSupport.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE PerformanceTimerTable
#define PELU_ENTRIES "pellumo/api/entries/PerformanceTimer.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void installSupportTables()
{
    TableBuilder<PeluSupportTable> table{0xA0000};
// Turns each entry of the list into one call of set, so what is listed there needs a routine of
// the same name in the support namespace.
#define ENTRY(number, result, name, parameters) table.set(PeluSupport.name, support::name);
#define NAMED(number, name)
#include "pellumo/api/entries/PeluSupport.def"
#undef ENTRY
#undef NAMED

    TableBuilder<PerformanceTimerTable> timer{0xA0000};
    timer.set(PerformanceTimer.markEvent, markEvent);
}

}
