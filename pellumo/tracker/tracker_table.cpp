#include "pellumo/tracker/tracker_table.h"

#include "pellumo/api/feat_hft.h"
#include "pellumo/sync/synchronisation.h"
#include "pellumo/tracker/feeds.h"
#include "pellumo/tracker/nodes.h"
#include "pellumo/tracker/panel.h"
#include "pellumo/ui/distribution_wizard.h"

#define PELU_TABLE_TYPE SOAPTable
#define PELU_ENTRIES "pellumo/api/entries/SOAP.def"
#include "pellumo/core/table_builder.inc"

#define PELU_TABLE_TYPE FeatHFTTable
#define PELU_ENTRIES "pellumo/api/entries/FeatHFT.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void tracker::installTrackerTables()
{
    TableBuilder<SOAPTable> table{0x10000};
    setNodeEntries(table);
    sync::setServerEntries(table);
    setFeedEntries(table);
    setPanelEntries(table);
    ui::setDistributionEntries(table);
    TableBuilder<FeatHFTTable>{1}.set(FeatHFT.queryFeature, [] { return true; });
}

}
