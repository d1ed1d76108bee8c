#pragma once

#include "forms/xfa/dom/tree/tree.h"

#include <cstdint>

// Grows whenever a tree that has a parent is closed to scripts: what was found open stays so until
// then. Never 0.
std::uint64_t GetXFAClosingCount();

// What is closed also stays where expressions find it: nobody takes its place, and nothing above it
// gets another name.

// Whether a child of that name may come to the place before `next`, or leave it.
bool MayXFANamesakesShift(XFATreeImpl& parent, xqAtom name, XFATreeImpl* next);
bool MayXFATreeLeave(XFATreeImpl& tree); // true for one that stands nowhere
bool MayXFATreeBeRenamed(XFATreeImpl& tree, xqAtom name);
