#include "pellumo/tracker/tracker_table.h"

#include "pellumo/sync/synchronisation.h"
#include "pellumo/tracker/nodes.h"
#include "pellumo/ui/distribution_wizard.h"

#define PELU_TABLE_TYPE SOAPTable
#define PELU_ENTRIES "pellumo/api/entries/SOAP.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void tracker::installTrackerTable()
{
    TableBuilder<SOAPTable> table{0x10000};
    setNodeEntries(table);
    sync::setServerEntries(table);
    ui::setDistributionEntries(table);
}

}
