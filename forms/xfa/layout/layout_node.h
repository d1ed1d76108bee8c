#pragma once

#include "forms/xfa/dom/node/node_ref.h"

#include <memory>

class XFALayoutNodeImpl;

// A laid-out piece of an object of an XFA form, by a counted handle.
class XFALayoutNode {
public:
    XFANode getFormNode() const;

private:
    std::shared_ptr<XFALayoutNodeImpl> node_;
};
