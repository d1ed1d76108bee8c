#pragma once

#include "forms/xfa/layout/traversal/traversal_service.h"

#include <span>
#include <unordered_map>

// What is read between the first and the last button of a group, with all its buttons.
using XFAMixedGroups = std::unordered_map<const XFALayoutNodeImpl*, XFALayoutNodeList>;

// Puts pieces that stand at places of their own in the order in which people read them, which is
// that of a page without tags. They are all of one container, in any order. Appends the groups that
// have others between their buttons, such as the words of these.
void ReadXFAPlacedPieces(std::span<XFALayoutNode> pieces, bool isFromRight, XFAMixedGroups& groups);
