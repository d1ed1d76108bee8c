#pragma once

#include "forms/xfa/dom/node/node.h"

#include <optional>
#include <vector>

// Where texts and fields take turns, the text right before a field may belong to another one, as in
// "[ ] adults [ ] children". This is what the field is called among the nodes beside it: empty
// where nobody can tell, and nothing where the text before it does name it.
std::optional<xqString> GetNameByTurns(
    const std::vector<XFANodeImpl*>& nodes, const XFANodeImpl& own);
