#pragma once

#include "forms/engine/xml/node.h"

#include <vector>

// For XPath, attributes have a parent as well: their element.
const xqNodeImpl* GetXPathParent(const xqNodeImpl& node);
bool IsAtOrBelow(const xqNodeImpl* node, const xqNodeImpl& root);
xqNodeImpl& GetTreeRoot(const xqNodeImpl& node);
xqDocumentImpl* GetDocumentOf(const xqNodeImpl& node); // of a document: itself
// Sorts the nodes as they stand in their documents, each once. An element comes before its
// attributes, and those before its children.
void SortInDocumentOrder(std::vector<xqNodeImpl*>& nodes);
