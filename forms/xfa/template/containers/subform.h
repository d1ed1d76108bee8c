#pragma once

#include "forms/xfa/template/containers/container.h"

// What repeats: a subform or a set of them. Only a form has instances; in a template, "_Row" is
// known for each such child, and is null.
class XFARepeatableImpl : public XFAContainerImpl {
public:
    using XFAContainerImpl::XFAContainerImpl;

    virtual XFANodeImpl* getInstanceManager() { return nullptr; }
    virtual std::int32_t getInstanceIndex(XFADependencyTracker* = nullptr) { return 0; }
    virtual void setInstanceIndex(std::int32_t /* index */) { }

    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
    void listDynamicProperties(std::vector<xqString>& names, DynamicNames which) override;
};

// Null for any other node.
XFARepeatableImpl* AsXFARepeatable(XFANodeImpl* node);

class XFASubformImpl : public XFARepeatableImpl {
public:
    XFA_CLASS_ID(31780, XFARepeatableImpl)

    using XFARepeatableImpl::XFARepeatableImpl;

    bool canGrowWidth() override { return true; }
    bool supportsConnect() override { return true; }
    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override
    {
        return readWithLocale(tag, read, check);
    }
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

// "subformSet": no box, and no level to an expression.
class XFASubformSetImpl : public XFARepeatableImpl {
public:
    XFA_CLASS_ID(31875, XFARepeatableImpl)

    explicit XFASubformSetImpl(const XFANodeInit& init);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};
