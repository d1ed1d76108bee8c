#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/tree/lists.h"

// "manifest": a set of nodes, named by the expressions of its "ref" children.
class XFAManifestImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31769, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFATreeList resolveRef(std::size_t childIndex); // empty for a child that is no "ref"
    XFATreeList resolveAll(); // a node as often as it is named

    // Only the nodes of a form have anything to run.
    virtual bool execValidate() { return false; }
    virtual void execCalculate() { }
    virtual void execInitialize() { }

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFAManifest = xqRef<XFAManifestImpl>;
