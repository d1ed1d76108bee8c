#pragma once

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_read.h"
#include "pellumo/core/tables.h"

#include <utility>
#include <vector>

namespace pellumo::model {

// The keys and values of a number tree, in its order. Safe for trees that lead back to themselves.
std::vector<std::pair<CosObj, CosObj>> numberTreeEntries(CosObj root);
PDNumberTree numberTreeFromCosObj(CosObj root);
void enumerateNumberTree(
    PDNumberTree tree, bool (*visit)(CosObj key, CosObj value, void* data), void* data);

// Sets the entries that read the structure tree.
void addStructureEntries(TableBuilder<PDSReadTable>& structure);

}
