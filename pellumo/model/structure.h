#pragma once

#include "pellumo/api/pd_model.h"
#include "pellumo/api/pds_read.h"
#include "pellumo/core/tables.h"

#include <utility>
#include <vector>

namespace pellumo::model {

// The keys and values of a number tree, in its order. Safe for trees that lead back to themselves.
std::vector<std::pair<CosObj, CosObj>> numberTreeEntries(CosObj root);

// Sets the entries that read the structure tree and number trees.
void addStructureEntries(TableBuilder<PDModelTable>& model, TableBuilder<PDSReadTable>& structure);

}
