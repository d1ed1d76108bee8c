#pragma once

#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/data/transform/rules.h"

// The groups that were last made around some children of one node.
struct DataGroupChain {
    std::vector<xqAtom> path;
    std::vector<XFANode> groups;
    std::vector<bool> isUsed; // for each member that the rule mentions
};

// Trims a node that was just loaded, treats an empty one as the rules say, and gathers it into
// groups. The chain is that of its parent.
void ApplyDataTransformations(
    XFADataTransformations& rules, XFADataNodeImpl& node, DataGroupChain& chain);

// The elements in it take its place; its texts go with it. The root of a document stays.
void DissolveDataElement(xqElementImpl& element);
// Flattens the record: of all the elements inside it, only those without any remain, in their
// order. Rich text stays whole.
void FlattenDataElement(xqElementImpl& record);
