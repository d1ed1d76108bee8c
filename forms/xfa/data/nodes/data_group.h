#pragma once

#include "forms/xfa/data/nodes/data_node.h"

// An element that holds other data, and no value of its own.
class XFADataGroupImpl final : public XFADataNodeImpl {
public:
    XFA_CLASS_ID(29187, XFANodeImpl)

    explicit XFADataGroupImpl(const XFANodeInit& init); // whatever tag it has

    // The rows that it hasn't were taken out of the form. Files say it with "xfa:dataNode", which
    // only groups without elements would need.
    bool lacksNoRows = false;

    // A record, but not the current one.
    bool isOtherRecord();

    xqElementImpl* prepareForChild() override;
    void setName(xqAtom name) override;
    XFATreeImpl* createChildByName(bool isLeaf, xqAtom name) override;
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    void loadXML(
        xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode = XFALoadMode::append) override;
    void clearNullState() override; // XML has been loaded into it
    void rebuildXMLTree() override;
    void prepareSave(bool forScript) override;
    // The associations of its description too.
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
};

using XFADataGroup = xqRef<XFADataGroupImpl>;
