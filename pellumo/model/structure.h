#pragma once

#include "pellumo/api/pds_read.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/core/tables.h"

namespace pellumo::model {

// By which marked content, annotations and XObjects find their elements; the null object when there
// is none.
CosObj parentTreeOf(CosDoc document);

// How many kids an element or the root has.
std::int32_t countElementKids(CosObj parent);
// Its kind, as PDSRead tells it. Raises when there is no such kid.
Atom readElementKid(CosObj element, std::int32_t index, StructKid* kid);

// Set the entries that read and write the structure tree.
void addStructureEntries(TableBuilder<PDSReadTable>& structure);
void addStructureEntries(TableBuilder<PDSWriteTable>& structure);

}
