#pragma once

#include "forms/engine/xml/node.h"

#include <vector>

// Sorts the nodes as they stand in their documents, each once. An element comes before its
// attributes, and those before its children.
void SortInDocumentOrder(std::vector<xqNodeImpl*>& nodes);
