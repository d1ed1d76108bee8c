#pragma once

#include "pellumo/api/types.h"

#include <functional>

// Calls the routine for the first of each chain of actions, always in the same order: those of the
// document, its bookmarks and its pages with their annotations, and of hidden template pages. The
// owner is the dictionary that they belong to. What fields of several widgets have is not there.
using ActionVisitor = std::function<void(CosObj owner, CosObj action)>;
void VisitDocumentActions(PDDoc document, const ActionVisitor& visit);
// The bookmarks alone. Those that lead to a page without an action have the null object for it.
void VisitBookmarks(PDDoc document, const ActionVisitor& visit);
