#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// A node's defaults that are copies of something else, and not of the grammar. Once one is written
// to, all of it must be saved: on loading, nothing would bring back the rest.
class XFADefaultCopies {
public:
    XFANode copy(XFANodeImpl& original, XFANodeImpl& parent);
    void keepWritten(std::uint32_t event, xqObjImpl* object); // with all that the parent hears

private:
    std::vector<XFANode> copies_;
};
