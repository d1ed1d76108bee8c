#pragma once

#include "forms/xfa/dom/node/node.h"

#include <functional>
#include <unordered_map>

// Numbers all that the readers of these nodes, and theirs, come to: each has a greater number than
// what it reads. Those that read each other in a circle share one.
std::unordered_map<const XFANodeImpl*, std::size_t> NumberInReadingOrder(
    const std::vector<const XFANodeImpl*>& nodes,
    const std::function<std::vector<const XFANodeImpl*>(const XFANodeImpl&)>& getReaders);
