#pragma once

#include "forms/xfa/data/nodes/data_group.h"

// A data description is loaded as data is, and its nodes tell what the data of their names should
// be like: of which kind, how often, in which order.

// "dd:group": its children describe children of the node around it.
bool IsDataDescriptionGroup(const XFANodeImpl& node);
bool IsDataDescriptionRoot(const XFANodeImpl& node);
XFADataNodeImpl* FindDataDescriptionRoot(XFADataNodeImpl& description); // at or above it, or null
// Null for what describes no data: "dd:group", "dd:association", a nameless text.
XFADataNodeImpl* AsDescribingNode(XFANodeImpl& node);

inline constexpr std::size_t unboundedOccurrences = SIZE_MAX;
// With the groups around it.
std::size_t GetDataDescriptionMaxOccur(const XFANodeImpl& description);
std::size_t GetDataDescriptionMinOccur(const XFANodeImpl& description);
bool IsDataDescriptionChoice(const XFANodeImpl& description); // unordered counts as ordered

// What describes that occurrence of the name among the children; null when nothing does.
XFADataNodeImpl* FindDataDescriptionChild(
    XFADataNodeImpl& description, xqAtom name, std::size_t occurrence = 0);
// For a child that the parent is about to get at its end; null when there is no room for it.
XFADataNodeImpl* FindDescriptionOfNewChild(XFADataNodeImpl& parent, xqAtom name);
bool CanCreateDataChild(XFADataNodeImpl& parent, bool isValue, xqAtom name);

// Binds what is below the node to its description, or below the data root to the model's
// descriptions. A group that is described as a value becomes one, and the other way round.
void ApplyDataDescriptions(XFADataNodeImpl& node);

// The node is in use: so is all below it, or else its ancestors.
void ClearDataPlaceholders(XFADataNodeImpl& node, XFADepth depth);
