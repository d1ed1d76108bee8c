#pragma once

#include "pellumo/api/pd_model.h"

#include <utility>
#include <vector>

// Number trees of ISO 32000-1, 7.9.7. The handle of one is that of its root node.

namespace pellumo::model {

// The keys and values, in the tree's order. Safe for trees that lead back to themselves.
std::vector<std::pair<CosObj, CosObj>> numberTreeEntries(CosObj root);
PDNumberTree numberTreeFromCosObj(CosObj root);
void enumerateNumberTree(
    PDNumberTree tree, bool (*visit)(CosObj key, CosObj value, void* data), void* data);

// The null object when the tree has no such key.
CosObj findNumberTreeEntry(CosObj root, std::int32_t key);
void putNumberTreeEntry(CosObj root, std::int32_t key, CosObj value);
void removeNumberTreeEntry(PDNumberTree tree, std::int32_t key);

}
