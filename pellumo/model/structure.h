#pragma once

#include "pellumo/api/pds_read.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/core/tables.h"

namespace pellumo::model {

// By which marked content, annotations and XObjects find their elements; the null object when there
// is none.
CosObj parentTreeOf(CosDoc document);

// Set the entries that read and write the structure tree.
void addStructureEntries(TableBuilder<PDSReadTable>& structure);
void addStructureEntries(TableBuilder<PDSWriteTable>& structure);

}
