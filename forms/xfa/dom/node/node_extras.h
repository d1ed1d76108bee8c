#pragma once

#include "forms/xfa/dom/events/dispatcher_map.h"
#include "forms/xfa/dom/node/node.h"

// There are millions of nodes, and few have any of this.
struct XFANodeExtras {
    std::unique_ptr<XFADispatcherMap> dispatchers;
    XFANode fragmentSource;
    std::vector<XFAProtoableNodeImpl*> users; // null for those that are gone
    std::size_t usersGone = 0;
};
